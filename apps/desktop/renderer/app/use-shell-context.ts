import { useAtomValue } from 'jotai'
import { useMemo } from 'react'
import { windowWorkspaceIdAtom } from '@/atoms/sessions'
import {
  globalPermissionModeAtom,
  llmConnectionsAtom,
  pendingCredentialsAtom,
  pendingPermissionsAtom,
  sessionOptionsAtom,
  windowWorkspaceAtom,
  workspaceDefaultLlmConnectionAtom,
  workspacesAtom,
} from '@/atoms/window-state'
import type { AppShellContextType } from '@/contexts/app-shell-context'
import { refreshLlmConnections, showDefaultModel } from '@/operations/llm-connections'
import { respondToCredential, respondToPermission } from '@/operations/pending-requests'
import { changeSessionOptions } from '@/operations/permission-modes'
import type { Root } from '@/operations/root'
import { sendMessage } from '@/operations/send-message'
import { createSessionActions } from '@/operations/session-actions'
import { refreshWorkspaces } from '@/operations/start-up'
import { selectWorkspace } from '@/operations/switch-workspace'

/** What the window itself brings to the operations of its panels. */
export type WindowOperations = Pick<
  AppShellContextType,
  | 'onOpenFile'
  | 'onOpenUrl'
  | 'onOpenSettings'
  | 'onOpenKeyboardShortcuts'
  | 'onOpenStoredUserPreferences'
  | 'onReset'
>

/** The base of the record that all panels read. It changes only with the data in it: give operations that stay the same. */
export function useShellContext(root: Root, windowOperations: WindowOperations): AppShellContextType {
  const workspaces = useAtomValue(workspacesAtom)
  const activeWorkspaceId = useAtomValue(windowWorkspaceIdAtom)
  const activeWorkspaceSlug = useAtomValue(windowWorkspaceAtom)?.slug ?? null
  const llmConnections = useAtomValue(llmConnectionsAtom)
  const workspaceDefaultLlmConnection = useAtomValue(workspaceDefaultLlmConnectionAtom)
  const pendingPermissions = useAtomValue(pendingPermissionsAtom)
  const pendingCredentials = useAtomValue(pendingCredentialsAtom)
  const globalPermissionMode = useAtomValue(globalPermissionModeAtom)
  const sessionOptions = useAtomValue(sessionOptionsAtom)
  const operations = useMemo(() => createShellOperations(root), [root])
  return useMemo(
    () => ({
      workspaces,
      activeWorkspaceId,
      activeWorkspaceSlug,
      llmConnections,
      workspaceDefaultLlmConnection,
      pendingPermissions,
      pendingCredentials,
      globalPermissionMode,
      sessionOptions,
      ...operations,
      ...windowOperations,
    }),
    [
      workspaces,
      activeWorkspaceId,
      activeWorkspaceSlug,
      llmConnections,
      workspaceDefaultLlmConnection,
      pendingPermissions,
      pendingCredentials,
      globalPermissionMode,
      sessionOptions,
      operations,
      windowOperations,
    ],
  )
}

function createShellOperations(root: Root) {
  const { drafts, view } = root
  return {
    ...createSessionActions(root),
    refreshLlmConnections: () => refreshLlmConnections(root),
    onOptimisticDefaultModelChange: (model, connectionSlug) => showDefaultModel(root, model, connectionSlug),
    getDraft: drafts.getText,
    getDraftAttachmentRefs: drafts.getAttachmentRefs,
    hydrateDraftAttachments: drafts.hydrateAttachments,
    onInputChange: drafts.setText,
    onAttachmentsChange: drafts.setAttachments,
    onSendMessage: (...message) => void sendMessage(root, ...message),
    onRespondToPermission: (...answer) => respondToPermission(root, ...answer),
    onRespondToCredential: (...answer) => respondToCredential(root, ...answer),
    onSelectWorkspace: (...choice) => selectWorkspace(root, ...choice),
    onRefreshWorkspaces: () => void refreshWorkspaces(root).catch(() => {}),
    onSessionOptionsChange: (sessionId, updates) => changeSessionOptions(root, sessionId, updates),
    openNewChat: async (params) => view.showNewChat(params),
  } satisfies Partial<AppShellContextType>
}
