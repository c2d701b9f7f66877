/*
 * Builds the one record through which panels act on the window. Entries for messages, requests,
 * workspaces and settings bind the root, so that panels call them without holding it; the draft
 * functions are handed on as they are, and a new chat goes to the view. The hook then joins these
 * with the window's own operations and memoizes the result.
 */
import { useMemo } from 'react'
import type { AppShellContextType } from '@/contexts/app-shell-context'
import { createAutomationActions } from '@/operations/automations'
import { changeChatSettings } from '@/operations/chat-settings'
import { refreshLlmConnections } from '@/operations/llm-connections'
import { handleRespondToCredential, handleRespondToPermission } from '@/operations/pending-requests'
import { reconnectWorkspace } from '@/operations/reconnect-workspace'
import type { Root } from '@/operations/root'
import { handleSendMessage } from '@/operations/send-message'
import { createSessionActions } from '@/operations/session-actions'
import { handleRefreshWorkspaces } from '@/operations/start-up'
import { handleSelectWorkspace } from '@/operations/switch-workspace'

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
  // Spread last, the window's operations win over a base entry of the same name. The caller must
  // pass the same object on each render: a fresh literal would make a new record every time.
  return useMemo(() => ({ ...createShellOperations(root), ...windowOperations }), [root, windowOperations])
}

function createShellOperations(root: Root) {
  const { drafts, view } = root
  return {
    ...createSessionActions(root),
    refreshLlmConnections: () => refreshLlmConnections(root),
    getDraft: drafts.getText,
    getDraftAttachments: drafts.getAttachments,
    loadDraftAttachments: drafts.hydrateDraftAttachments,
    keepWhileLeaving: drafts.keepWhileLeaving,
    onInputChange: drafts.setText,
    onAttachmentsChange: drafts.setAttachments,
    onSendMessage: (...message) => void handleSendMessage(root, ...message),
    onRespondToPermission: (...answer) => handleRespondToPermission(root, ...answer),
    onRespondToCredential: (...answer) => handleRespondToCredential(root, ...answer),
    onSelectWorkspace: (...choice) => handleSelectWorkspace(root, ...choice),
    // A failed refresh ends here in silence; with `void` alone it would surface as an unhandled
    // rejection.
    onRefreshWorkspaces: () => void handleRefreshWorkspaces(root).catch(() => {}),
    onReconnectWorkspace: (workspaceId, server) => reconnectWorkspace(root, workspaceId, server),
    onChatSettingsChange: (sessionId, settings) => changeChatSettings(root, sessionId, settings),
    automations: createAutomationActions(root),
    // Being async, it turns even a throw of the view into a rejected promise.
    openNewChat: async (params) => view.showNewChat(params),
  } satisfies Partial<AppShellContextType>
}
