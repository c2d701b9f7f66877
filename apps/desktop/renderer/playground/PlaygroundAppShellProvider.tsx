/*
 * Surrounds its children with what they need of the app: a jotai store with one workspace, one
 * connection and the given sessions, a mock navigation and a shell context. Drafts and chat
 * settings work through operations bound to that store, while the other members log or give fixed
 * answers. A change of chat settings is logged and then written to the store, where the children
 * can read it.
 */
import type { LlmConnectionWithStatus } from '@lumet/shared/config/config-types'
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { Provider, createStore } from 'jotai'
import { useState, type ReactNode } from 'react'
import { ActionRegistryProvider } from '@/actions/ActionRegistryProvider'
import { initializeSessionsAtom, updateSessionAtom } from '@/atoms/session-writes'
import {
  globalPermissionModeAtom,
  llmConnectionsAtom,
  windowWorkspaceIdAtom,
  workspacesAtom,
} from '@/atoms/window-state'
import { AppShellProvider, type AppShellContextType } from '@/contexts/app-shell-context'
import {
  NavigationContext,
  NavigationOperationsContext,
  type NavigationContextType,
} from '@/navigation/navigation-context'
import type { ChatSettings } from '@/operations/chat-settings'
import type { Store } from '@/operations/root'
import { SessionDrafts } from '@/operations/session-drafts'
import { mockInputCallbacks } from './mock-callbacks'
import { log } from './mock-log'
import { PLAYGROUND_WORKSPACE_ID } from './mock-messaging'

const workspace: Workspace = {
  id: PLAYGROUND_WORKSPACE_ID,
  name: 'Playground',
  slug: 'playground',
  rootPath: '/mock',
  createdAt: 0,
}
/**
 * `defaultModel` names one of the `models` by its id, so change them together.
 */
const connection: LlmConnectionWithStatus = {
  slug: 'playground-model',
  name: 'Playground',
  providerType: 'orvan',
  authType: 'none',
  createdAt: 0,
  defaultModel: 'orvan3-coder-plus',
  models: [
    { id: 'orvan3-coder-plus', name: 'Orvan Plus' },
    { id: 'orvan3-coder-flash', name: 'Orvan Flash' },
  ],
  isAuthenticated: true,
  isDefault: true,
}

/** Puts pages and panels into a shell whose operations only say that they were called. */
export function PlaygroundAppShellProvider({
  sessions = [],
  prepare,
  context,
  children,
}: {
  sessions?: Session[]
  /** Fills the atoms before anything is drawn. */
  prepare?: (store: Store) => void
  /**
   * Spread last, over the mock and the operations, so it can replace members of either. The draft
   * members share one `SessionDrafts`; replacing one of them alone parts it from the others.
   */
  context?: Partial<AppShellContextType>
  children: ReactNode
}) {
  // The initializer keeps the same store and operations over all renders, so drafts survive a
  // render. Later changes of `sessions` or `prepare` have no effect.
  const [{ store, operations }] = useState(() => {
    const store = createStore()
    store.set(workspacesAtom, [workspace])
    store.set(windowWorkspaceIdAtom, workspace.id)
    store.set(llmConnectionsAtom, [connection])
    store.set(initializeSessionsAtom, sessions)
    // Comes after the defaults, so that it can read the sessions and overwrite any atom set above.
    prepare?.(store)
    return { store, operations: createOperations(store) }
  })
  // One mock object serves both navigation contexts, as it holds the state and the operations
  // together.
  return (
    <Provider store={store}>
      <ActionRegistryProvider>
        <NavigationOperationsContext value={mockNavigation}>
          <NavigationContext value={mockNavigation}>
            <AppShellProvider value={{ ...mockShellContext, ...operations, ...context }}>
              {children}
            </AppShellProvider>
          </NavigationContext>
        </NavigationOperationsContext>
      </ActionRegistryProvider>
    </Provider>
  )
}

/** What a composer needs to work. */
function createOperations(store: Store) {
  // A working `SessionDrafts` on top of requests that find nothing and store nothing, so a
  // provider begins without drafts and saves none through them.
  const drafts = new SessionDrafts({
    deleteSession: async () => {},
    getSessionMessages: async () => null,
    getAllDrafts: async () => ({}),
    getDraft: async () => null,
    readUserAttachment: async () => null,
    setDraft: async () => {},
  })
  return {
    getDraft: drafts.getText,
    getDraftAttachments: drafts.getAttachments,
    loadDraftAttachments: drafts.hydrateDraftAttachments,
    keepWhileLeaving: drafts.keepWhileLeaving,
    // The mock callback is told only the text; the draft is kept under its session, where
    // `getDraft` looks for it.
    onInputChange(sessionId, text) {
      mockInputCallbacks.onInputChange(text)
      drafts.setText(sessionId, text)
    },
    onAttachmentsChange: drafts.setAttachments,
    // Settings are spread over the session, so fields they don't name stay, while a key given as
    // undefined overwrites. The `&&` leaves a session that the store doesn't have undefined. A
    // permission mode also becomes the global one.
    onChatSettingsChange(sessionId, settings) {
      sayWhatChanged(settings)
      if (settings.permissionMode) store.set(globalPermissionModeAtom, settings.permissionMode)
      store.set(updateSessionAtom, sessionId, (session) => session && { ...session, ...settings })
    },
  } satisfies Partial<AppShellContextType>
}

/**
 * Settings with a mock callback of their own go there, and the rest is logged together. For a
 * model and one other field outside the four, `onModelChange` gets the model and the log gets an
 * object with that field. An empty string isn't reported, but an empty list of sources is, since
 * an empty array is truthy.
 */
function sayWhatChanged({
  model,
  permissionMode,
  workingDirectory,
  enabledSourceSlugs,
  ...more
}: ChatSettings) {
  if (model) mockInputCallbacks.onModelChange(model)
  if (permissionMode) mockInputCallbacks.onPermissionModeChange(permissionMode)
  if (workingDirectory) mockInputCallbacks.onWorkingDirectoryChange(workingDirectory)
  if (enabledSourceSlugs) mockInputCallbacks.onSourcesChange(enabledSourceSlugs)
  if (Object.keys(more).length > 0) log('onChatSettingsChange', more)
}

const say =
  (name: string) =>
  (...args: unknown[]) =>
    log(name, ...args)

/**
 * For session operations that answer with a boolean: logs the id and reports success, without
 * touching the session in the store.
 */
const change = (name: string) => async (sessionId: string) => {
  log(name, sessionId)
  return true
}

/**
 * Stays at the list of all sessions: `navigate` only logs the route, and `navigationState` doesn't
 * follow it.
 */
const mockNavigation: NavigationContextType = {
  navigate: async (route) => log('navigate', route),
  isReady: true,
  navigationState: { navigator: 'sessions', filter: { kind: 'allSessions' }, details: null },
  canGoBack: false,
  canGoForward: false,
  goBack: say('goBack'),
  goForward: say('goForward'),
  updateRightSidebar: say('updateRightSidebar'),
  toggleRightSidebar: say('toggleRightSidebar'),
  navigateToSource: say('navigateToSource'),
  navigateToSession: say('navigateToSession'),
}

/**
 * The type leaves out what `createOperations` returns. The compiler thus demands the remaining
 * required members here and refuses one that is already provided there.
 */
const mockShellContext: Omit<AppShellContextType, keyof ReturnType<typeof createOperations>> = {
  refreshLlmConnections: async () => log('refreshLlmConnections'),
  // The new session is only returned; the store's sessions stay as they were.
  onCreateSession: async (workspaceId, options) => {
    log('onCreateSession', workspaceId, options)
    return {
      id: `session-${Date.now()}`,
      workspaceId,
      workspaceName: 'Playground',
      workspaceRootPath: '/mock',
      messages: [],
      isProcessing: false,
    }
  },
  onSendMessage: say('onSendMessage'),
  onRenameSession: say('onRenameSession'),
  onFlagSession: change('onFlagSession'),
  onUnflagSession: change('onUnflagSession'),
  onArchiveSession: change('onArchiveSession'),
  onUnarchiveSession: change('onUnarchiveSession'),
  onMarkSessionRead: say('onMarkSessionRead'),
  onMarkSessionUnread: say('onMarkSessionUnread'),
  onMarkAllSessionsRead: async () => log('onMarkAllSessionsRead'),
  onSetActiveViewingSession: say('onSetActiveViewingSession'),
  onSessionStatusChange: say('onSessionStatusChange'),
  onSessionLabelsChange: say('onSessionLabelsChange'),
  onDeleteSession: async (sessionId) => {
    log('onDeleteSession', sessionId)
    return true
  },
  onRespondToPermission: async (...args) => log('onRespondToPermission', ...args),
  onRespondToCredential: async (sessionId, requestId) => {
    log('onRespondToCredential', sessionId, requestId)
    return true
  },
  onOpenFile: say('onOpenFile'),
  onOpenUrl: say('onOpenUrl'),
  onSelectWorkspace: say('onSelectWorkspace'),
  onRefreshWorkspaces: say('onRefreshWorkspaces'),
  onReconnectWorkspace: async (workspaceId) => log('onReconnectWorkspace', workspaceId),
  onOpenSettings: say('onOpenSettings'),
  onOpenKeyboardShortcuts: say('onOpenKeyboardShortcuts'),
  onOpenStoredUserPreferences: say('onOpenStoredUserPreferences'),
  onReset: say('onReset'),
  automations: {
    toggle: say('toggle'),
    duplicate: say('duplicate'),
    askToDelete: say('askToDelete'),
    delete: async (ids) => log('delete', ids),
    enableAll: async (items, isEnabled) => log('enableAll', items, isEnabled),
    test: async (id) => log('test', id),
    // No runs to show, as `test` and `replay` here only log.
    getHistory: async () => [],
    replay: async (id, event) => log('[Playground] Replay:', id, event),
  },
  openNewChat: async (params) => log('openNewChat', params),
}
