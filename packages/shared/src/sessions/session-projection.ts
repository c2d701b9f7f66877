import type { AvailableSkillDetail, AvailableSlashCommand } from '../dadud/backend-events'
import type { PermissionMode } from '../dadud/permission-mode'
import type { Message } from './message-types'
import type { PersistedSessionFields, TokenUsage } from './session-types'

/** A session as clients see it. Lists leave `messages` empty. */
export interface Session extends PersistedSessionFields {
  preview?: string
  messageCount?: number
  lastFinalMessageId?: string
  tokenUsage?: TokenUsage
  permissionMode?: PermissionMode
  previousPermissionMode?: PermissionMode
  workspaceId: string
  workspaceName: string
  messages: Message[]
  /** Of an answer that holds only a part: how many messages stand before it. */
  olderMessageCount?: number
  /** Of an answer that the engine could not complete now: a later one may have more. */
  lacksMessages?: boolean
  isProcessing: boolean
  /** In lists: its agent waited for the user's answer when the list was made. */
  isAsking?: boolean
  sessionFolderPath?: string
  supportsBranching?: boolean
  availableCommands?: AvailableSlashCommand[]
  availableSkills?: string[]
  availableSkillDetails?: AvailableSkillDetail[]
  model?: string
  llmConnection?: string

  /** Page only: the note beside the sign of a running turn. */
  currentStatus?: { message: string; statusType?: 'compacting' | 'waiting' }
  /** Page only: a share, or a new title, is under way. */
  isAsyncOperationOngoing?: boolean
  /** Page only. */
  isRegeneratingTitle?: boolean
}
