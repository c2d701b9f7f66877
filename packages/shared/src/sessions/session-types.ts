import type { PermissionMode } from '../dadud/permission-mode'
import type { ThinkingLevel } from '../dadud/thinking-level'
import type { BundleFile } from '../utils/bundle-file'
import type { MessageRole, StoredMessage } from './message-types'

export interface TokenUsage {
  inputTokens: number
  outputTokens: number
  totalTokens: number
  contextTokens: number
  costUsd: number
  cacheReadTokens?: number
  cacheCreationTokens?: number
  contextWindow?: number
}

/** A plan accepted to run once the conversation has been compacted. */
export interface PendingPlanExecution {
  planPath: string
  /** By which the server knows that its own user approved it. */
  approvalId?: string
  draftInputSnapshot?: string
  /** Who typed that. */
  writer?: string
  awaitingCompaction: boolean
  executionDispatched?: boolean
}

export interface FormerFolder {
  path: string
  until: number
}

/** The fields of a session that its header line keeps. */
export interface PersistedSessionFields {
  id: string
  workspaceRootPath: string
  sdkSessionId?: string
  sdkCwd?: string
  /** When the engine session began: of the messages before it, only the session's own file knows. */
  engineHistoryStart?: number
  /** Engine sessions that this session had before, after a change of folder for one. */
  formerSdkSessionIds?: string[]
  createdAt?: number
  lastUsedAt?: number
  lastMessageAt?: number
  name?: string
  isFlagged?: boolean
  sessionStatus?: string
  /** Its status, while the workspace has none of that id. */
  goneStatus?: string
  labels?: string[]
  hidden?: boolean
  lastReadMessageId?: string
  hasUnread?: boolean
  enabledSourceSlugs?: string[]
  workingDirectory?: string
  /** In which the agent worked before, oldest first: what was said then names files from there. */
  formerFolders?: FormerFolder[]
  dataSourceId?: string
  /** Those that the session asked before, or of which it asked another database, oldest first. */
  formerDataSources?: { id: string; database?: string; until: number }[]
  /** What sources call the arguments that models know by other names. */
  argumentNames?: Record<string, string>
  database?: string
  thinkingLevel?: ThinkingLevel
  sharedUrl?: string
  sharedId?: string
  pendingPlanExecution?: PendingPlanExecution
  isArchived?: boolean
  archivedAt?: number
  branchFromMessageId?: string
  branchFromSdkSessionId?: string
  branchFromSessionPath?: string
  branchFromSdkCwd?: string
  branchFromSdkTurnId?: string
  transferredSessionSummary?: string
  transferredSessionSummaryApplied?: boolean
  /** When the last was said that the summary tells of. */
  transferredSummaryEnd?: number
  triggeredBy?: {
    automationName?: string
    timestamp: number
    timezone?: string
    /** The automation, and those whose sessions set it off. */
    automationIds?: string[]
  }
  /** That of the window in which somebody wrote last. */
  timeZone?: string
  /** It was started in a mode of its own, which the app's mode leaves alone until the user picks one here. */
  ownPermissionMode?: PermissionMode
  /** An accepted plan gave it its own mode, which ends when the user picks one for the app. */
  isFreedByPlan?: boolean
  /** The plan for which it has left Plan mode, unless another was accepted since. */
  leftPlanModeFor?: string
  /** With which it begins. Once something was said, the engine knows the session's model. */
  firstModel?: string
  /** Chosen since, while the engine may not know of it. */
  nextModel?: string
  /** By which the server finds what it told the session's agent to do. */
  instructionsId?: string
  /** Where the engine keeps the transcript, only of a plan that waits. */
  lastMessageRole?: MessageRole
}

/** Line 1 of `session.jsonl`. */
export interface SessionHeader extends PersistedSessionFields {
  tokenUsage?: TokenUsage
  messageCount?: number
  preview?: string
  lastFinalMessageId?: string
  /** Older name of `sessionStatus`; read, never written. */
  todoState?: string
}

export interface StoredSession extends PersistedSessionFields {
  messages: StoredMessage[]
  tokenUsage: TokenUsage
  /** For the writer, which never stores it: the engine knows the transcript and the times, so the header has none. */
  isKeptByEngine?: boolean
}

/** One entry of a workspace's session list, built from the header line alone. */
export interface SessionMetadata extends Omit<
  SessionHeader,
  'enabledSourceSlugs' | 'pendingPlanExecution' | 'todoState'
> {
  sessionStatus: string
  readonly planCount?: number
  /** The workspace folder that the file names, where that is another one: the session was moved or copied from there. */
  formerRootPath?: string
}

/** A whole session as one JSON record, to be copied into another workspace or moved to another server. */
export interface SessionBundle {
  version: 1
  session: {
    header: SessionHeader
    /** Paths into the session's folder hold its token: see `expandBundleMessages`. */
    messages: StoredMessage[]
  }
  files: BundleFile[]
  /** Where the engine's conversation was branched off. */
  branchInfo?: { sdkSessionId?: string; sdkTurnId?: string; sdkCwd?: string }
}
