import type { ContentBadge } from '@lumet/core/text-elements'
import type { RemoteServerConfig } from '@lumet/shared/config/workspaces/workspace-types'
import type { PermissionRequest } from '@lumet/shared/dadud/permission-request'
import type { CredentialRequest } from '@lumet/shared/protocol/session-events'
import type {
  CreateSessionOptions,
  CredentialResponse,
  PermissionResponseOptions,
} from '@lumet/shared/protocol/session-requests'
import type { Session } from '@lumet/shared/sessions/session-projection'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import { useAtomValue } from 'jotai'
import { createContext, useContext, type ReactNode, type RefObject } from 'react'
import { sessionAtomFamily } from '@/atoms/sessions'
import type { ChatDisplayHandle, NewChatActionParams } from '@/atoms/shell-types'
import { pendingCredentialsAtom, pendingPermissionsAtom } from '@/atoms/window-state'
import type { createAutomationActions } from '@/operations/automations'
import type { ChatSettings } from '@/operations/chat-settings'
import type { KeptMessage } from '@/operations/session-drafts'

/** What the window does for its panels, and what each panel is. The data stands in the atoms: who shows some reads it there. */
export interface AppShellContextType {
  refreshLlmConnections: () => Promise<void>
  getDraft: (sessionId: string) => string
  getDraftAttachments: (sessionId: string) => FileAttachment[]
  /** Reads those of a stored draft again. */
  loadDraftAttachments: (sessionId: string) => Promise<void>
  keepWhileLeaving: (
    sessionId: string,
    messageId: string,
    text: string,
    attachments?: FileAttachment[],
  ) => KeptMessage
  reloadSkills?: () => Promise<void>
  onCreateSession: (workspaceId: string, options?: CreateSessionOptions) => Promise<Session>
  onSendMessage: (
    sessionId: string,
    message: string,
    attachments?: FileAttachment[],
    skillSlugs?: string[],
    badges?: ContentBadge[],
    kept?: KeptMessage,
  ) => void
  onRenameSession: (sessionId: string, name: string) => void
  /** These four tell whether it was done, and have said why not. */
  onFlagSession: (sessionId: string) => Promise<boolean>
  onUnflagSession: (sessionId: string) => Promise<boolean>
  onArchiveSession: (sessionId: string) => Promise<boolean>
  onUnarchiveSession: (sessionId: string) => Promise<boolean>
  onMarkSessionRead: (sessionId: string) => void
  onMarkSessionUnread: (sessionId: string) => void
  onMarkAllSessionsRead: () => Promise<void>
  onSetActiveViewingSession: (sessionId: string | null) => void
  onSessionStatusChange: (sessionId: string, status: string) => void
  onSessionLabelsChange: (sessionId: string, labels: string[]) => void
  /** True only when the session was deleted. */
  onDeleteSession: (sessionId: string, skipConfirmation?: boolean, displayTitle?: string) => Promise<boolean>
  onRespondToPermission?: (
    sessionId: string,
    requestId: string,
    allowed: boolean,
    alwaysAllow: boolean,
    options?: PermissionResponseOptions,
  ) => Promise<void>
  onRespondToCredential?: (
    sessionId: string,
    requestId: string,
    response: CredentialResponse,
  ) => Promise<boolean>
  onOpenFile: (path: string) => void
  onOpenUrl: (url: string) => void
  onSelectWorkspace: (
    workspaceId: string,
    openInNewWindow?: boolean,
    options?: { route?: string; suppressSessionListLoading?: boolean },
  ) => void | Promise<void>
  onRefreshWorkspaces?: () => void
  /** Fails when the server can't be reached that way. */
  onReconnectWorkspace: (workspaceId: string, server: RemoteServerConfig) => Promise<void>
  onOpenSettings: () => void
  onOpenKeyboardShortcuts: () => void
  onOpenStoredUserPreferences: () => void
  onReset: () => void
  onInputChange: (sessionId: string, text: string) => void
  onAttachmentsChange: (sessionId: string, attachments: FileAttachment[]) => void
  onChatSettingsChange: (sessionId: string, settings: ChatSettings) => void
  openNewChat?: (params?: NewChatActionParams) => Promise<void>

  /** What page headers show at their right end: in a panel, its close button. */
  rightSidebarButton?: ReactNode
  /** What page headers show at their left end. */
  leadingAction?: ReactNode
  isFocusedPanel?: boolean
  /** By the heading with this id, a panel is known to those who listen. */
  titleId?: string
  isCompactMode?: boolean
  chatDisplayRef?: RefObject<ChatDisplayHandle | null>

  automations: ReturnType<typeof createAutomationActions>
}

const AppShellContext = createContext<AppShellContextType | null>(null)

export function AppShellProvider({ value, children }: { value: AppShellContextType; children: ReactNode }) {
  return <AppShellContext value={value}>{children}</AppShellContext>
}

export function useOptionalAppShellContext(): AppShellContextType | null {
  return useContext(AppShellContext)
}

export function useAppShellContext(): AppShellContextType {
  const context = useOptionalAppShellContext()
  if (!context) throw new Error('useAppShellContext must be used within an AppShellProvider')
  return context
}

/** Redraws its caller only when this one session changes. */
export function useSession(sessionId: string): Session | null {
  return useAtomValue(sessionAtomFamily(sessionId))
}

/** The first of a session's requests is the one on show. */
export function usePendingPermission(sessionId: string): PermissionRequest | undefined {
  return useAtomValue(pendingPermissionsAtom).get(sessionId)?.[0]
}

export function usePendingCredential(sessionId: string): CredentialRequest | undefined {
  return useAtomValue(pendingCredentialsAtom).get(sessionId)?.[0]
}
