import type { ContentBadge } from '@lumet/core/text-elements'
import type { LlmConnectionWithStatus } from '@lumet/shared/config/config-types'
import type { DraftAttachmentRef } from '@lumet/shared/config/drafts/draft-types'
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import type { PermissionRequest } from '@lumet/shared/dadud/permission-request'
import type { LabelConfig } from '@lumet/shared/labels/label-types'
import type { CredentialRequest } from '@lumet/shared/protocol/session-events'
import type {
  CreateSessionOptions,
  CredentialResponse,
  PermissionResponseOptions,
} from '@lumet/shared/protocol/session-requests'
import type { Session } from '@lumet/shared/sessions/session-projection'
import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import type { LoadedSource } from '@lumet/shared/sources/source-types'
import type { StatusConfig } from '@lumet/shared/statuses/status-types'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import { useAtomValue } from 'jotai'
import { createContext, useContext, type ReactNode, type RefObject } from 'react'
import { sessionAtomFamily } from '@/atoms/sessions'
import type { SessionOptions, SessionOptionUpdates } from '@/atoms/session-options'
import type {
  ChatDisplayHandle,
  ChatMatchInfo,
  ExecutionEntry,
  NewChatActionParams,
  OrvanCapabilitySnapshot,
  TestResult,
} from '@/atoms/shell-types'

/**
 * What every panel of a window needs. It carries no sessions: their messages would live on in every callback that
 * has seen the record.
 */
export interface AppShellContextType {
  workspaces: Workspace[]
  activeWorkspaceId: string | null
  activeSessionId?: string | null
  /** The session whose engine answers for skills, commands and the marketplace. */
  activeOrvanSessionId?: string | null
  activeWorkspaceSlug: string | null
  llmConnections: LlmConnectionWithStatus[]
  workspaceDefaultLlmConnection?: string
  refreshLlmConnections: () => Promise<void>
  onOptimisticDefaultModelChange: (model: string, connectionSlug?: string) => void
  /** Pages show the first of a session's requests. */
  pendingPermissions: ReadonlyMap<string, PermissionRequest[]>
  pendingCredentials: ReadonlyMap<string, CredentialRequest[]>
  getDraft: (sessionId: string) => string
  getDraftAttachmentRefs: (sessionId: string) => DraftAttachmentRef[]
  hydrateDraftAttachments: (sessionId: string) => Promise<FileAttachment[]>
  enabledSources?: LoadedSource[]
  skills?: LoadedSkill[]
  reloadSkills?: (options?: { force?: boolean }) => void
  installingMarketplaceSkillIds?: ReadonlySet<string>
  onMarketplaceSkillInstallStart?: (skillId: string) => void
  onMarketplaceSkillInstallFinish?: (skillId: string) => void
  getOrvanCapabilitySnapshot?: (
    workspaceId?: string | null,
    workingDirectory?: string | null,
    connectionSlug?: string | null,
  ) => OrvanCapabilitySnapshot | undefined
  activeSessionWorkingDirectory?: string
  labels?: LabelConfig[]
  onSessionLabelsChange?: (sessionId: string, labels: string[]) => void
  /** Those through which Shift+Tab goes. */
  enabledModes?: PermissionMode[]
  globalPermissionMode: PermissionMode
  sessionStatuses?: StatusConfig[]
  /** Read them through `useSessionOptionsFor`. */
  sessionOptions: ReadonlyMap<string, SessionOptions>

  onCreateSession: (workspaceId: string, options?: CreateSessionOptions) => Promise<Session>
  onSendMessage: (
    sessionId: string,
    message: string,
    attachments?: FileAttachment[],
    skillSlugs?: string[],
    badges?: ContentBadge[],
  ) => void
  onRenameSession: (sessionId: string, name: string) => void
  onFlagSession: (sessionId: string) => void
  onUnflagSession: (sessionId: string) => void
  onArchiveSession: (sessionId: string) => void
  onUnarchiveSession: (sessionId: string) => void
  onMarkSessionRead: (sessionId: string) => void
  onMarkSessionUnread: (sessionId: string) => void
  onSetActiveViewingSession: (sessionId: string) => void
  onSessionStatusChange: (sessionId: string, status: string) => void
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
  onOpenSettings: () => void
  onOpenKeyboardShortcuts: () => void
  onOpenStoredUserPreferences: () => void
  onReset: () => void
  onSessionOptionsChange: (sessionId: string, updates: SessionOptionUpdates) => void
  onInputChange: (sessionId: string, text: string) => void
  onAttachmentsChange: (sessionId: string, attachments: FileAttachment[]) => void
  onSessionSourcesChange?: (sessionId: string, sourceSlugs: string[]) => void
  openNewChat?: (params?: NewChatActionParams) => Promise<void>

  /** What page headers show at their right end: in a panel, its close button. */
  rightSidebarButton?: ReactNode
  /** What page headers show at their left end. */
  leadingAction?: ReactNode
  isFocusedPanel?: boolean
  isCompactMode?: boolean
  sessionListSearchQuery?: string
  /** True also while nothing is typed yet: the chat then leaves the focus where it is. */
  isSearchModeActive?: boolean
  chatDisplayRef?: RefObject<ChatDisplayHandle | null>
  onChatMatchInfoChange?: (info: ChatMatchInfo) => void

  onTestAutomation?: (automationId: string) => void
  onToggleAutomation?: (automationId: string) => void
  onDuplicateAutomation?: (automationId: string) => void
  onDeleteAutomation?: (automationId: string) => void
  automationTestResults?: Record<string, TestResult>
  getAutomationHistory?: (automationId: string) => Promise<ExecutionEntry[]>
  onReplayAutomation?: (automationId: string, eventName: string) => void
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

export function useActiveWorkspace(): Workspace | null {
  const { workspaces, activeWorkspaceId } = useAppShellContext()
  return workspaces.find(({ id }) => id === activeWorkspaceId) ?? null
}

export function usePendingPermission(sessionId: string): PermissionRequest | undefined {
  return useAppShellContext().pendingPermissions.get(sessionId)?.[0]
}

export function usePendingCredential(sessionId: string): CredentialRequest | undefined {
  return useAppShellContext().pendingCredentials.get(sessionId)?.[0]
}
