import type { Logger } from '@lumet/core/scoped-logger'
import type { ConfigWatcher } from '@lumet/shared/config/config-watcher'
import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import type { EventSink } from '@lumet/shared/protocol/rpc-contracts'
import type { SessionEvent } from '@lumet/shared/protocol/session-events'
import type { ManagedSession } from './managed-session'
import type { SessionOperations } from './session-operations'

/** What the rooms of the session manager share. The manager owns it; no room imports the manager. */
export interface SessionContext {
  /** Every live session of every workspace, by its id. */
  sessions: Map<string, ManagedSession>
  configWatchers: Map<string, ConfigWatcher>
  /** The one permission mode of the whole app. */
  globalPermissionMode: PermissionMode
  eventSink: EventSink | null
  /** The client whose message started a session's running turn. */
  originClients: Map<string, string>
  /** The session that a workspace's windows show. */
  viewedSessions: Map<string, string>
  log: Logger
  sendEvent(event: SessionEvent, workspaceId: string): void
  /** Queues a write of the session. */
  persist(managed: ManagedSession): void
  /** The manager's operations, for calls from room to room. */
  operations: SessionOperations
}
