import type { AvailableSlashCommand } from '@lumet/shared/dadud/backend-events'
import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import type { ThinkingLevel } from '@lumet/shared/dadud/thinking-level'
import type { LabelConfig } from '@lumet/shared/labels/label-types'
import type { Message } from '@lumet/shared/sessions/message-types'
import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import type { LoadedSource } from '@lumet/shared/sources/source-types'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import type { ReactNode, Ref } from 'react'
import type { RichTextInputHandle } from './rich-text/rich-text-input-handle'

/** A note on a passage of an answer, offered as context for the next message. */
export interface FollowUpInputItem {
  id: string
  messageId: string
  annotationId: string
  /** The chip's number; without one, its place in the list. */
  index?: number
  noteLabel: string
  selectedText: string
  color?: string
}

/** How full the model's context window is. The texts come from the provider and are shown as they are. */
export interface ContextStatus {
  isCompacting?: boolean
  inputTokens?: number
  contextWindow?: number
  usagePercent?: number
  inputTokensDisplay?: string
  contextWindowDisplay?: string
}

/** Whatever has to outlive the composer is its caller's: it comes and goes many times in a session's life. */
export interface FreeFormInputProps {
  /** A list of hints rotates. */
  placeholder?: string | string[]
  disabled?: boolean
  isProcessing?: boolean
  onSubmit: (message: string, attachments?: FileAttachment[], skillSlugs?: string[]) => void
  /** Silent: the chat doesn't say that the answer was interrupted. */
  onStop?: (silent?: boolean) => void
  inputRef?: Ref<RichTextInputHandle>
  currentModel: string
  onModelChange: (model: string, connectionSlug?: string) => void
  thinkingLevel?: ThinkingLevel
  onThinkingLevelChange?: (level: ThinkingLevel) => void
  permissionMode?: PermissionMode
  onPermissionModeChange?: (mode: PermissionMode) => void
  /** Those through which Shift+Tab goes. */
  enabledModes?: PermissionMode[]
  /** The composer takes over every value that differs from what it last reported. */
  inputValue?: string
  /** Comes once typing pauses, and at once with the empty text after a message was sent. */
  onInputChange?: (text: string) => void
  queuedInputMessages?: Message[]
  attachmentsValue?: FileAttachment[]
  /** Reports the user's own changes only. */
  onAttachmentsChange?: (attachments: FileAttachment[]) => void
  /** Someone else draws the frame. */
  unstyled?: boolean
  onHeightChange?: (height: number) => void
  onFocusChange?: (focused: boolean) => void
  sources?: LoadedSource[]
  enabledSourceSlugs?: string[]
  onSourcesChange?: (slugs: string[]) => void
  skills?: LoadedSkill[]
  labels?: LabelConfig[]
  sessionLabels?: string[]
  onLabelAdd?: (labelId: string) => void
  workspaceId?: string
  workingDirectory?: string
  onWorkingDirectoryChange?: (path: string) => void
  sessionFolderPath?: string
  sessionId?: string
  currentSessionStatus?: string
  disableSend?: boolean
  /** The first controls then show their names. */
  isEmptySession?: boolean
  contextStatus?: ContextStatus
  followUpItems?: FollowUpInputItem[]
  onFollowUpClick?: (item: FollowUpInputItem, anchor?: { x: number; y: number }) => void
  onFollowUpIndexClick?: (item: FollowUpInputItem) => void
  /** For a composer inside a popover. */
  compactMode?: boolean
  currentConnection?: string
  onConnectionChange?: (connectionSlug: string) => void
  connectionUnavailable?: boolean
  availableCommands?: AvailableSlashCommand[]
  availableSkills?: string[]
  /** The control that picks the data source, drawn first among those at the right. */
  dataSourceControl?: ReactNode
}
