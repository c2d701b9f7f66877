import type { PermissionMode } from '../dadud/permission-mode'
import type { ThinkingLevel } from '../dadud/thinking-level'
import type { MessageTextElement } from '../sessions/message-types'
import type { PermissionModeChangedBy } from './session-events'

export interface CreateSessionOptions {
  name?: string
  slugHint?: string
  /** Another name for the session, by which a page finds out what became of a message that it could not see off. */
  firstMessageId?: string
  /** A path, or "none", or "user_default" for the workspace's own. */
  workingDirectory?: string
  hidden?: boolean
  sessionStatus?: string
  labels?: string[]
  isFlagged?: boolean
  /** Becomes the mode of the whole app. */
  permissionMode?: PermissionMode
  /** Holds for this session alone, until the user picks one in it. */
  ownPermissionMode?: PermissionMode
  thinkingLevel?: ThinkingLevel
  model?: string
  llmConnection?: string
  enabledSourceSlugs?: string[]
  dataSourceId?: string
  database?: string
  systemPromptPreset?: string
  extraSystemPrompt?: string
  branchFromSessionId?: string
  branchFromMessageId?: string
}

export interface SendMessageOptions {
  textElements?: MessageTextElement[]
  /** Sent by the system: not shown, no title, no automatic labels. */
  hidden?: boolean
  /** Another session's agent says it, so that it is no answer of the user's to a plan. */
  isFromAgent?: boolean
  optimisticMessageId?: string
  /** The plan that the message approves. Once it has another answer, the message is refused. */
  planId?: string
  skillSlugs?: string[]
  /** Of whoever wrote it. */
  timeZone?: string
  /** When that was, for what waited before it came here. */
  writtenAt?: number
  /** Which of its files could not be stored, and why. */
  missingFiles?: string[]
  [key: string]: unknown
}

export interface PermissionModeState {
  permissionMode: PermissionMode
  previousPermissionMode?: PermissionMode
  transitionDisplay?: string
  modeVersion?: number
  changedAt?: string
  changedBy?: PermissionModeChangedBy
}

export interface PermissionResponseOptions {
  answers?: Record<string, string>
  rememberForMinutes?: number
  [key: string]: unknown
}

export interface CredentialResponse {
  type?: string
  value?: string
  username?: string
  password?: string
  headers?: Record<string, string>
  cancelled?: boolean
}

export interface ShareResult {
  success: boolean
  url?: string
  error?: string
}

export interface RefreshTitleResult {
  success: boolean
  title?: string
  error?: string
}

/** The last messages of a session, or the last ones before a message. */
export interface MessageRange {
  last: number
  before?: string
}

/** An entry of a session's folder, as the files panel shows it. */
export interface SessionFile {
  name: string
  path: string
  type: 'file' | 'directory'
  /** Of files only. */
  size?: number
  /** Of folders only, and never empty. */
  children?: SessionFile[]
}

export interface SessionSearchMatch {
  sessionId: string
  lineNumber: number
  snippet: string
  matchText: string
}

export interface SessionSearchResult {
  sessionId: string
  matchCount: number
  matches: SessionSearchMatch[]
}

export interface UnreadSummary {
  totalUnreadSessions: number
  byWorkspace: Record<string, number>
  hasUnreadByWorkspace: Record<string, boolean>
}

/** A session's summary, with which another server goes on. */
export interface RemoteSessionTransferPayload {
  sourceSessionId: string
  name?: string
  sessionStatus?: string
  labels?: string[]
  permissionMode?: PermissionMode
  summary: string
}

export interface ActiveSessionInfo {
  sessionId: string
  workspaceId: string
  workspaceName: string
  title?: string
  /** "idle" once a stop was requested. */
  status: 'processing' | 'idle'
  triggeredBy?: { automationName: string; timestamp: number }
  createdAt?: number
}
