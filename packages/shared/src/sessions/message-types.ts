import type { MessageTextElement } from '@lumet/core/text-elements'
import type { AnnotationV1 } from './annotation-types'

export type { MessageTextElement }

export type MessageRole =
  'user' | 'assistant' | 'tool' | 'error' | 'info' | 'warning' | 'plan' | 'auth-request' | 'status'

export type ToolStatus = 'executing' | 'completed' | 'error' | 'backgrounded'

export interface ToolDisplayMeta {
  displayName: string
  /** Gives the same name in the language of a window. `name` is what stands in the text. */
  text?: { key: string; name?: string }
  /** A data URL, so that a stored session shows its icons without the workspace's icon files. */
  iconDataUrl?: string
  description?: string
  category?: 'native' | 'source' | 'skill'
}

export interface StoredAttachment {
  id: string
  type: 'image' | 'pdf' | 'office' | 'text'
  name: string
  mimeType: string
  size: number
  originalSize?: number
  storedPath: string
  /** Where the user had the file itself. */
  ownPath?: string
  ownModifiedAt?: number
  thumbnailPath?: string
  thumbnailBase64?: string
  markdownPath?: string
  /** Of a picture that shows only the first of them. */
  pageCount?: number
  wasResized?: boolean
  resizedBase64?: string
}

/** A file that an answer shows, as it was when the answer was complete. */
export interface ShownFile {
  /** In the list that `listShownFiles` gives of the answer. */
  place: number
  path: string
  size: number
  modifiedAt: number
  /** Within the session's folder: shown once the file itself is another one, or gone. */
  copy: string
}

export interface ErrorAction {
  key: string
  label: string
  /** The slash command for the same. */
  command?: string
  action?: string
  url?: string
  sourceSlug?: string
}

export type AuthRequestType = 'credential' | 'oauth' | 'oauth-google' | 'oauth-slack' | 'oauth-microsoft'
export type AuthStatus = 'pending' | 'completed' | 'cancelled' | 'failed'
export type CredentialInputMode = 'bearer' | 'basic' | 'header' | 'query' | 'multi-header'

interface MessageFields {
  id: string
  content: string
  timestamp: number
  turnId?: string
  parentToolUseId?: string
  annotations?: AnnotationV1[]
  shownFiles?: ShownFile[]

  isIntermediate?: boolean
  intermediateKind?: 'commentary' | 'thought'

  toolName?: string
  toolUseId?: string
  toolInput?: Record<string, unknown>
  toolResult?: string
  toolStatus?: ToolStatus
  toolDuration?: number
  toolIntent?: string
  toolDisplayName?: string
  toolDisplayMeta?: ToolDisplayMeta
  isError?: boolean
  taskId?: string
  shellId?: string
  isBackground?: boolean
  elapsedSeconds?: number

  attachments?: StoredAttachment[]
  textElements?: MessageTextElement[]
  isQueued?: boolean
  /** Left the conversation on its way back to the composer. Only in a file, for a server that dies meanwhile. */
  isGivenBack?: boolean
  /** Sent by the system on the user's behalf. */
  isHidden?: boolean

  errorCode?: string
  errorTitle?: string
  errorDetails?: string[]
  errorOriginal?: string
  errorCanRetry?: boolean
  errorActions?: ErrorAction[]

  infoLevel?: 'info' | 'warning' | 'error' | 'success'
  statusType?: 'compacting' | 'compaction_complete'

  planPath?: string

  authRequestId?: string
  authRequestType?: AuthRequestType
  authSourceSlug?: string
  authSourceName?: string
  authStatus?: AuthStatus
  authCredentialMode?: CredentialInputMode
  authHeaderName?: string
  authHeaderNames?: string[]
  authLabels?: { credential?: string; username?: string; password?: string }
  authDescription?: string
  authHint?: string
  authSourceUrl?: string
  authSourceOrigins?: string[]
  authPasswordRequired?: boolean
  authError?: string
  authEmail?: string
  authWorkspace?: string
}

export interface Message extends MessageFields {
  role: MessageRole
  /** Page only: text is still arriving. */
  isStreaming?: boolean
  /** Page only: not confirmed by the server yet. */
  isPending?: boolean
}

/** A message as a line of the session file. */
export interface StoredMessage extends MessageFields {
  type: MessageRole
}
