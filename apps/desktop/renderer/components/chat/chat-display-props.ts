/*
 * Describes what a chat view takes from the component that renders it, and holds types only, so
 * importing it adds no code at run time. Much of the state comes as a value with a matching
 * callback, such as `inputValue` with `onInputChange`: the value goes in, and a change is reported
 * out. Required are just the session, the current model and the callbacks for sending, opening
 * files and links, and changing the model.
 */
import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import type { PermissionRequest } from '@lumet/shared/dadud/permission-request'
import type { ThinkingLevel } from '@lumet/shared/dadud/thinking-level'
import type { LabelConfig } from '@lumet/shared/labels/label-types'
import type { CredentialRequest } from '@lumet/shared/protocol/session-events'
import type { Message } from '@lumet/shared/sessions/message-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import type { LoadedSource } from '@lumet/shared/sources/source-types'
import type { StatusConfig } from '@lumet/shared/statuses/status-types'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import type { Ref } from 'react'
import type { RichTextInputHandle } from '@/components/composer/rich-text/rich-text-input-handle'
import type { AppShellContextType } from '@/contexts/app-shell-context'
import type { ChatDisplayHandle, ChatMatchInfo } from '@/atoms/shell-types'

export interface ChatDisplayProps {
  ref?: Ref<ChatDisplayHandle>
  /**
   * Has to be passed even when there is none: null says so, whereas leaving it out is a type
   * error.
   */
  session: Session | null
  /** The heading of an empty chat; null for none. */
  emptyStateTitle?: string | null
  onSendMessage: (message: string, attachments?: FileAttachment[], skillSlugs?: string[]) => void
  onOpenFile: (path: string) => void
  onOpenUrl: (url: string) => void
  currentModel: string
  /**
   * A model can be chosen without naming a connection, so a receiver must cope with an undefined
   * slug.
   */
  onModelChange: (model: string, connectionSlug?: string) => void
  /** Only works until the first message. */
  onConnectionChange?: (connectionSlug: string) => void
  textareaRef?: Ref<RichTextInputHandle>
  disabled?: boolean
  pendingPermission?: PermissionRequest
  /**
   * Looked up in the shell context's type, so a new signature there reaches this prop without an
   * edit here.
   */
  onRespondToPermission?: AppShellContextType['onRespondToPermission']
  pendingCredential?: CredentialRequest
  onRespondToCredential?: AppShellContextType['onRespondToCredential']
  thinkingLevel?: ThinkingLevel
  onThinkingLevelChange?: (level: ThinkingLevel) => void
  permissionMode?: PermissionMode
  onPermissionModeChange?: (mode: PermissionMode) => void
  enabledModes?: PermissionMode[]
  inputValue?: string
  onInputChange?: (text: string) => void
  queuedInputMessages?: Message[]
  attachmentsValue?: FileAttachment[]
  onAttachmentsChange?: (attachments: FileAttachment[]) => void
  sources?: LoadedSource[]
  /**
   * Reports slugs, whereas `sources` holds loaded objects: the receiver can't pass the result
   * straight back in.
   */
  onSourcesChange?: (slugs: string[]) => void
  skills?: LoadedSkill[]
  labels?: LabelConfig[]
  onLabelsChange?: (labels: string[]) => void
  sessionStatuses?: StatusConfig[]
  onSessionStatusChange?: (statusId: string) => void
  workspaceId?: string
  /** The data source is this one, and cannot be changed. */
  fixedDataSourceId?: string
  workingDirectory?: string
  onWorkingDirectoryChange?: (path: string) => void
  sessionFolderPath?: string
  messagesLoading?: boolean
  disableSend?: boolean
  searchQuery?: string
  isSearchModeActive?: boolean
  onMatchInfoChange?: (info: ChatMatchInfo) => void
  /** For a chat in a popover, or in a narrow window. */
  compactMode?: boolean
  /**
   * Code that reads this must tell one text from a list of them.
   */
  placeholder?: string | string[]
  /** In place of the hint that a compact chat without messages shows. */
  emptyStateLabel?: string
  connectionUnavailable?: boolean
}
