import { useMemo } from 'react'
import type { AppShellContextType } from '@/contexts/app-shell-context'
import { createAutomationActions } from '@/operations/automations'
import { changeChatSettings } from '@/operations/chat-settings'
import { refreshLlmConnections } from '@/operations/llm-connections'
import { respondToCredential, respondToPermission } from '@/operations/pending-requests'
import { reconnectWorkspace } from '@/operations/reconnect-workspace'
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

/** The base of the record that all panels read. It stays the same for as long as the window's operations do. */
export function useShellContext(root: Root, windowOperations: WindowOperations): AppShellContextType {
  return useMemo(() => ({ ...createShellOperations(root), ...windowOperations }), [root, windowOperations])
}

function createShellOperations(root: Root) {
  const { drafts, view } = root
  return {
    ...createSessionActions(root),
    refreshLlmConnections: () => refreshLlmConnections(root),
    getDraft: drafts.getText,
    getDraftAttachments: drafts.getAttachments,
    loadDraftAttachments: drafts.loadAttachments,
    keepWhileLeaving: drafts.keepWhileLeaving,
    onInputChange: drafts.setText,
    onAttachmentsChange: drafts.setAttachments,
    onSendMessage: (...message) => void sendMessage(root, ...message),
    onRespondToPermission: (...answer) => respondToPermission(root, ...answer),
    onRespondToCredential: (...answer) => respondToCredential(root, ...answer),
    onSelectWorkspace: (...choice) => selectWorkspace(root, ...choice),
    onRefreshWorkspaces: () => void refreshWorkspaces(root).catch(() => {}),
    onReconnectWorkspace: (workspaceId, server) => reconnectWorkspace(root, workspaceId, server),
    onChatSettingsChange: (sessionId, settings) => changeChatSettings(root, sessionId, settings),
    automations: createAutomationActions(root),
    openNewChat: async (params) => view.showNewChat(params),
  } satisfies Partial<AppShellContextType>
}
