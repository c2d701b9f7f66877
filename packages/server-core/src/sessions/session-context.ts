import type { Logger } from '@lumet/core/scoped-logger'
import type { ConfigWatcher } from '@lumet/shared/config/watching/config-watcher'
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import type { Agent } from '@lumet/shared/dadud/core/agent-types'
import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import type { PermissionRequest } from '@lumet/shared/dadud/permission-request'
import type { EventSink } from '@lumet/shared/protocol/rpc-contracts'
import type { SessionEvent } from '@lumet/shared/protocol/session-events'
import type { PrivilegedExecutionBroker } from '../services/privileged-execution-broker'
import type { SourceRuntime } from './agents/source-seams'
import type { RunsAtWork } from './automations/runs-at-work'
import type { BrowserPaneManager } from './browser/browser-pane-manager'
import type { PendingDelta } from './event-push'
import type { PendingDeletions } from './engine-sessions/pending-deletions'
import type { SessionRuntimeHooks } from './host-hooks'
import type { ConnectionModels, SessionAutomations, SessionMessaging } from './host-seams'
import type { InitGate } from './init-gate'
import type { ManagedSession } from './managed-session'
import type { SessionMap } from './session-map'
import type { SessionOperations } from './session-operations'
import type { DeletedShares } from './sharing/deleted-shares'
import type { ApprovedPlans } from './turns/approved-plans'
import type { View } from './viewed-sessions'
import type { KeptInstructions } from './agents/kept-instructions'
import type { UnfinishedMessages } from './turns/unfinished-messages'

/** A permission request that waits for an answer. */
export interface PendingPermission {
  sessionId: string
  /** As it was pushed, with its command hash, so that a page that comes later can be shown it too. */
  request: PermissionRequest
}

/** How long an admin approval of a command holds in its session. */
export interface AdminApprovalWindow {
  createdAt: number
  expiresAt: number
  sourceRequestId: string
}

/** What the mirror of the engine's own session list remembers. */
export interface EngineMirrorState {
  /** By workspace and connection. */
  agents: Map<string, Agent>
  /** When each workspace's last sync ended. */
  syncedAt: Map<string, number>
  running: Map<string, Promise<void>>
  /** Workspaces whose last sync failed: their sessions are shown as far as they are known here. */
  unreachable: Set<string>
  pendingDeletions: PendingDeletions
}

/** What the rooms of the session manager share. The manager owns it; no room imports the manager. */
export interface SessionContext {
  /** Every live session of every workspace, by its id. */
  sessions: SessionMap
  initGate: InitGate
  /** The process is about to end: what runs may end, and what waits is left to the next server. */
  isStopping: boolean
  /** As the registry lists them, by id; their stored sessions are in the map. */
  knownWorkspaces: ReadonlyMap<string, Workspace>
  /** Their files could not be read yet. */
  missedSessions: Set<{ workspace: Workspace; id: string; sdkSessionId?: string }>
  /** Their folders were away when their sessions were to be read. */
  missedWorkspaces: Set<Workspace>
  /** Both by workspace root. */
  configWatchers: Map<string, ConfigWatcher>
  automationSystems: Map<string, SessionAutomations>
  /** By workspace root: the user has just edited the labels, and no agent. */
  labelsOfUser: Set<string>
  browserPanes: BrowserPaneManager | null
  sourceRuntime: SourceRuntime | null
  connectionModels: ConnectionModels | null
  messaging: SessionMessaging | null
  /** The one permission mode of the whole app. */
  globalPermissionMode: PermissionMode
  /** How often a mode was chosen that held at once, and had yet to reach the engine's settings. */
  modeChoices: number
  /** Settles when the last change of the mode has reached the engine's settings. */
  approvalModeWrites: Promise<void>
  /** False while the engine's settings name another mode, since the last change could not be written. */
  isModeStored: boolean
  eventSink: EventSink | null
  /** For what belongs to one window only: the preferred client, if it shows the workspace, or else another that does. */
  pickClient: (workspaceId: string, preferredId?: string, writer?: string) => string | undefined
  /** The person whose client it is. Unknown of earlier versions, and once the client is gone. */
  getWriter: (clientId: string) => string | undefined
  /** The client whose message started a session's running turn. */
  originClients: Map<string, string>
  /** What was said and has no answer yet, over the end of the server. */
  unfinished: UnfinishedMessages
  /** The automations' prompts that are at work. */
  runsAtWork: RunsAtWork
  deletedShares: DeletedShares
  approvedPlans: ApprovedPlans
  instructions: KeptInstructions
  /** By the client that shows the session, the latest last. */
  viewedSessions: Map<string, View>
  /** Streamed text that waits for the next push, by session. */
  pendingDeltas: Map<string, PendingDelta>
  deltaFlushTimers: Map<string, NodeJS.Timeout>
  /** By request id. */
  pendingPermissions: Map<string, PendingPermission>
  privilegedBroker: PrivilegedExecutionBroker
  /** By session id, then by command hash. */
  adminApprovals: Map<string, Map<string, AdminApprovalWindow>>
  /** The session of each finished background task. */
  taskSessions: Map<string, string>
  engineMirror: EngineMirrorState
  hooks: SessionRuntimeHooks
  log: Logger
  sendEvent(event: SessionEvent, workspaceId: string): void
  /** Queues a write of the session. */
  persist(managed: ManagedSession): void
  /** The manager's operations, for calls from room to room. */
  operations: SessionOperations
}
