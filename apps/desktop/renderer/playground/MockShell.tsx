/*
 * Renders its children with a jotai store of their own and a shell context whose callbacks mostly
 * write to the playground log. The context is built in layers: the fixed mock, then the session
 * options and permission mode held here as state, then the caller's `context`, which wins. A
 * change of options is therefore logged, stored and seen by the children again.
 */
import { Provider, createStore } from 'jotai'
import { useState, type ReactNode } from 'react'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { initializeSessionsAtom } from '@/atoms/session-writes'
import { AppShellProvider, type AppShellContextType } from '@/contexts/app-shell-context'
import { mergeSessionOptions } from '@/atoms/session-options'
import { log } from './mock-log'
import { PLAYGROUND_WORKSPACE_ID } from './mock-messaging'

/** Puts pages and panels into a shell whose operations only say that they were called. */
export function MockShell({
  sessions = [],
  context,
  children,
}: {
  sessions?: Session[]
  /**
   * Replaces single members of the mock, including those that are backed by state here.
   */
  context?: Partial<AppShellContextType>
  children: ReactNode
}) {
  // The initializer keeps one store over all renders and fills it before the children are drawn.
  // Later changes of `sessions` don't reach it.
  const [store] = useState(() => {
    const store = createStore()
    store.set(initializeSessionsAtom, sessions)
    return store
  })
  const [sessionOptions, setSessionOptions] = useState<AppShellContextType['sessionOptions']>(new Map())
  const [globalPermissionMode, setMode] = useState<AppShellContextType['globalPermissionMode']>('ask')
  const value: AppShellContextType = {
    ...mockShellContext,
    sessionOptions,
    globalPermissionMode,
    // Has to come after the spread of the mock, whose callback of the same name only logs.
    onSessionOptionsChange(sessionId, updates) {
      log('onSessionOptionsChange', sessionId, updates)
      // A new map is needed, since React compares state by identity and wouldn't render for a map
      // changed in place.
      setSessionOptions((all) =>
        new Map(all).set(sessionId, mergeSessionOptions(all.get(sessionId), updates)),
      )
      // A mode set for one session becomes the global one too: after 'safe' for any session,
      // `globalPermissionMode` is 'safe'.
      if (updates.permissionMode) setMode(updates.permissionMode)
    },
    ...context,
  }
  return (
    <Provider store={store}>
      <AppShellProvider value={value}>{children}</AppShellProvider>
    </Provider>
  )
}

/**
 * Makes a callback that logs its name and its arguments. Members that have to answer with a value
 * or a promise are written out below.
 */
const say =
  (name: string) =>
  (...args: unknown[]) =>
    log(name, ...args)

/**
 * `MockShell` above can use this constant because it reads it while rendering, after the module
 * has run to its end.
 */
const mockShellContext: AppShellContextType = {
  workspaces: [
    { id: PLAYGROUND_WORKSPACE_ID, name: 'Playground', slug: 'playground', rootPath: '/mock', createdAt: 0 },
  ],
  activeWorkspaceId: PLAYGROUND_WORKSPACE_ID,
  activeWorkspaceSlug: 'playground',
  llmConnections: [
    {
      slug: 'playground-model',
      name: 'Playground',
      providerType: 'orvan',
      authType: 'none',
      createdAt: 0,
      defaultModel: 'sample-large',
      models: [
        { id: 'sample-large', name: 'Sample Large' },
        { id: 'sample-small', name: 'Sample Small' },
      ],
      isAuthenticated: true,
      isDefault: true,
    },
  ],
  refreshLlmConnections: async () => log('refreshLlmConnections'),
  onOptimisticDefaultModelChange: say('onOptimisticDefaultModelChange'),
  pendingPermissions: new Map(),
  pendingCredentials: new Map(),
  // Drafts aren't kept: typed text goes to the log, and a draft reads back as empty.
  getDraft: () => '',
  getDraftAttachmentRefs: () => [],
  hydrateDraftAttachments: async () => [],
  globalPermissionMode: 'ask',
  sessionOptions: new Map(),
  // Answers with an empty session for the given workspace, but doesn't add it to the store.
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
  onFlagSession: say('onFlagSession'),
  onUnflagSession: say('onUnflagSession'),
  onArchiveSession: say('onArchiveSession'),
  onUnarchiveSession: say('onUnarchiveSession'),
  onMarkSessionRead: say('onMarkSessionRead'),
  onMarkSessionUnread: say('onMarkSessionUnread'),
  onSetActiveViewingSession: say('onSetActiveViewingSession'),
  onSessionStatusChange: say('onSessionStatusChange'),
  // Reports success, though the session stays in the store.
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
  onOpenSettings: say('onOpenSettings'),
  onOpenKeyboardShortcuts: say('onOpenKeyboardShortcuts'),
  onOpenStoredUserPreferences: say('onOpenStoredUserPreferences'),
  onReset: say('onReset'),
  onSessionOptionsChange: say('onSessionOptionsChange'),
  onInputChange: say('onInputChange'),
  onAttachmentsChange: say('onAttachmentsChange'),
  openNewChat: async (params) => log('openNewChat', params),
}
