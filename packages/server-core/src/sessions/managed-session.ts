import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import type { Workspace } from '@lumet/shared/config/workspace-types'
import type { Agent } from '@lumet/shared/dadud/core/agent-types'
import type { AvailableSkillDetail, AvailableSlashCommand } from '@lumet/shared/dadud/backend-events'
import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import type { AuthRequest } from '@lumet/shared/protocol/session-events'
import type {
  Message,
  MessageRole,
  MessageTextElement,
  StoredAttachment,
} from '@lumet/shared/sessions/message-types'
import type { PersistedSessionFields, SessionHeader, TokenUsage } from '@lumet/shared/sessions/session-types'
import type { SessionMcpPool, SessionPoolServer, SessionTokenRefresh } from './source-seams'

export interface SendMessageOptions {
  textElements?: MessageTextElement[]
  /** Sent by the system: not shown, no title, no automatic labels. */
  hidden?: boolean
  optimisticMessageId?: string
  skillSlugs?: string[]
  [key: string]: unknown
}

/** A message that waits for the running turn. */
export interface QueuedMessageEntry {
  message: string
  attachments?: FileAttachment[]
  storedAttachments?: StoredAttachment[]
  options?: SendMessageOptions
  messageId?: string
  optimisticMessageId?: string
  eventClientId?: string
  /** Handed to the agent for injection into the running turn. */
  midTurnPending?: boolean
}

export interface BackgroundTaskOutput {
  outputFile: string
  summary: string
  status: string
  completedAt: number
}

/** A live session. Only the persisted fields, the messages and the token usage reach the disk. */
export interface ManagedSession extends Omit<PersistedSessionFields, 'workspaceRootPath'> {
  workspace: Workspace

  preview?: string
  lastMessageRole?: MessageRole
  messageCount?: number
  lastFinalMessageId?: string
  tokenUsage?: TokenUsage

  llmConnection?: string
  connectionLocked?: boolean
  model?: string
  permissionMode?: PermissionMode
  previousPermissionMode?: PermissionMode
  systemPromptPreset?: string
  extraSystemPrompt?: string
  branchContextStrategy?: 'sdk-fork' | 'seeded-fresh-session'
  branchSeedApplied?: boolean

  dadud: Agent | null
  dadudCreatePromise?: Promise<Agent>
  dadudReady?: Promise<void>
  dadudReadyResolve?: () => void
  messages: Message[]
  messagesLoaded: boolean
  isProcessing: boolean
  /** Raised at every turn start, so that a stale turn never ends a newer one. */
  processingGeneration: number
  streamingText: string
  messageQueue: QueuedMessageEntry[]
  backgroundShellCommands: Map<string, string>
  backgroundTaskOutputs: Map<string, BackgroundTaskOutput>
  tokenRefreshManager?: SessionTokenRefresh
  mcpPool?: SessionMcpPool
  poolServer?: SessionPoolServer
  envOverrides?: Record<string, string>

  availableCommands?: AvailableSlashCommand[]
  availableSkills?: string[]
  availableSkillDetails?: AvailableSkillDetail[]

  pendingAuthRequestId?: string
  pendingAuthRequest?: AuthRequest
  authRetryAttempted?: boolean
  authRetryInProgress?: boolean
  lastSentMessage?: string
  lastSentAttachments?: FileAttachment[]
  lastSentStoredAttachments?: StoredAttachment[]
  lastSentOptions?: SendMessageOptions

  turnStartFinalMessageId?: string
  turnStartMessageCount?: number
  stopRequested?: boolean
  wasInterrupted?: boolean
  chartRepairTurns?: number
  chartRepairReportedHashes?: Set<string>
  isAsyncOperationOngoing?: boolean

  pendingExternalMetadata?: SessionHeader
  _metadataWriteGuardUntil?: number
  externalMessagesLoadAttempted?: boolean
  externalMessagesLoadedThroughAt?: number
  externalBackendSyncedTitle?: string
  externalBackendTitleSyncChain?: Promise<void>
}
