/*
 * Runs one window of the app without drawing it, so that a script can act in it and look at it.
 * `openPage` connects an RPC client, builds the app's API over it, and hands that API with a fresh
 * store to the operations root. From then on server events and store changes drive the state
 * through subscriptions, while steps and looks work on the `Page` object. Which session is shown,
 * and how to leave it again, is held in the closure and changes only through `show`. The caller
 * runs `start` after opening and `close` at the end.
 */
import { decodeFrame, encodeFrame } from '@lumet/server-core/transport/frame-codec'
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import { setupI18n } from '@lumet/shared/i18n/setup'
import { ALL_CONTRACTS } from '@lumet/shared/protocol/all-contracts'
import type { SetupNeeds } from '@lumet/shared/protocol/app-requests'
import type { TransportMode } from '@lumet/shared/protocol/connection-state'
import { createStore } from 'jotai'
import { ensureSessionMessagesLoadedAtom } from '@/atoms/session-messages'
import { loadedSessionsAtom } from '@/atoms/sessions'
import { showMessagesAtom } from '@/atoms/shown-messages'
import { appStateAtom, windowWorkspaceIdAtom } from '@/atoms/window-state'
import { createRoot, startRoot } from '@/operations/create-root'
import type { Root } from '@/operations/root'
import { createSessionActions } from '@/operations/session-actions'
import { checkStart, loadReadyState } from '@/operations/start-up'
import { followWorkspaceLists } from '@/operations/workspace-lists'
import { buildClientApi } from '../../apps/desktop/transport/build-client-api'
import { OVERTAKABLE } from '../../apps/desktop/bridge/connect-window'
import type { DesktopApi } from '../../apps/desktop/transport/desktop-api'
import type { Random } from '../random'
import { takeStep } from './steps'
import { readView } from './view'

export interface PageOptions {
  url: string
  token: string
  workspaceId: string
  /** Who sits there. */
  name: string
  /** Over a line that is no private one, the page looks whether it still lives. */
  mode: TransportMode
  random: Random
}

/** What a step or a look needs of it. */
export interface Page {
  name: string
  root: Root
  actions: ReturnType<typeof createSessionActions>
  random: Random
  show: (id: string | null) => void
  getShownId: () => string | null
  /** A text that nobody else writes. */
  makeText: (text: string) => string
}

/**
 * Session events of these types are not logged; others are printed with at most 200 characters of
 * their JSON.
 */
const QUIET_EVENTS = ['text_delta', 'usage_update', 'available_commands_update']
/**
 * Two waits mean three tries at most: a load that fails at once is tried again after 400 ms, then
 * after another 1200 ms, and then given up.
 */
const RETRY_DELAYS_MS = [400, 1200]

/** A window's page without what it draws: its state, its operations and its line are the app's own. */
export function openPage({ url, name, random, ...options }: PageOptions) {
  void setupI18n([])
  let isForgotten = false
  const client = createNodeRpcClient(url, {
    ...options,
    writer: name,
    requestTimeout: 60_000,
    overtakable: OVERTAKABLE,
    maxReconnectDelay: 1500,
    connectTimeout: 5000,
    codec: {
      // The flag is read at every encoding, so `setForgotten(true)` takes effect at the next
      // handshake without a new client. That handshake then names no earlier client to resume;
      // other envelopes pass unchanged.
      encode: (envelope) =>
        encodeFrame(
          isForgotten && envelope.type === 'handshake'
            ? { ...envelope, reconnectClientId: undefined }
            : envelope,
        ),
      decode: (frame) => decodeFrame(frame as Buffer),
    },
  })
  client.connect()
  // The contract methods are spread first, so the entries after them win where names collide. They
  // answer on the spot what a desktop shell would otherwise tell, such as a window that is always
  // focused.
  const api = {
    ...buildClientApi(client, ALL_CONTRACTS, (channel) => client.isChannelAvailable(channel)),
    getRuntimeEnvironment: () => 'desktop',
    getSetupNeeds: async () =>
      ((await client.invoke('onboarding:getAuthState')) as { setupNeeds: SetupNeeds }).setupNeeds,
    getTransportConnectionState: async () => client.getConnectionState(),
    onTransportConnectionStateChanged: (callback) => client.onConnectionStateChanged(callback),
    getSystemWarnings: async () => ({ vcredistMissing: false }),
    getWindowFocusState: async () => true,
    onWindowFocusChange: () => () => {},
    onNotificationNavigate: () => () => {},
  } as Partial<DesktopApi> as DesktopApi
  // There is one such slot per `window`, so opening a second page in the same global replaces it.
  // The root gets `api` directly.
  window.desktopApi = api

  const store = createStore()
  let shownId: string | null = null
  let leave = () => {}
  // Leaves the old chat before entering the new one, so no two chats are followed at once. Showing
  // the same id again returns early and subscribes nothing twice; null only leaves.
  const show = (id: string | null) => {
    if (id === shownId) return
    leave()
    shownId = id
    leave = id ? showChat(id) : () => {}
  }
  const root = createRoot(store, api, {
    getSelectedSessionId: () => shownId,
    isAtChats: () => true,
    // Moves on to the new id only if the replaced session is the one on screen.
    replaceSession: (id, newId) => id === shownId && show(newId),
    showSession: show,
    showNewChat: () => show(null),
  })
  // `showChat` uses these actions, so no session may be shown before this line has run, although
  // the root already holds `show`.
  const actions = createSessionActions(root)

  /** What the chat's page does beside drawing it. */
  function showChat(id: string): () => void {
    const hide = store.set(showMessagesAtom, id)
    let isShown = true
    let wasLoaded: boolean | undefined
    // `isShown` is checked at each try, so a retry still waiting when the chat is left ends
    // without loading.
    const load = (failures = 0): void => {
      if (!isShown) return
      store.set(ensureSessionMessagesLoadedAtom, id).catch(() => {
        if (failures < RETRY_DELAYS_MS.length) setTimeout(() => load(failures + 1), RETRY_DELAYS_MS[failures])
      })
    }
    // `wasLoaded` starts undefined, so the first call loads whatever the store says; later only a
    // flip between loaded and not loaded does. The microtask keeps the load out of the running
    // store notification, and starts it with no failures counted.
    const follow = () => {
      const isLoaded = store.get(loadedSessionsAtom).has(id)
      if (isLoaded !== wasLoaded) queueMicrotask(load)
      wasLoaded = isLoaded
    }
    follow()
    actions.onSetActiveViewingSession(id)
    // After a reconnect the server is told anew which session is being viewed.
    const undos = [
      store.sub(loadedSessionsAtom, follow),
      api.onReconnected(() => actions.onSetActiveViewingSession(id)),
    ]
    return () => {
      isShown = false
      undos.forEach((undo) => undo())
      hide()
      actions.onSetActiveViewingSession(null)
    }
  }

  let undoLists = () => {}
  // Runs once at opening and again when the window's workspace changes. The former following is
  // undone first, or lists of two workspaces would be followed together.
  const followLists = () => {
    undoLists()
    undoLists = followWorkspaceLists(store, store.get(windowWorkspaceIdAtom))
  }
  followLists()
  // Each entry is the undo function of what it started, the root's included, for `close` to call.
  const undos = [
    api.onSessionEvent(({ type, sessionId, ...event }) => {
      if (!QUIET_EVENTS.includes(type))
        console.log('event', type, sessionId, JSON.stringify(event).slice(0, 200))
    }),
    startRoot(root),
    store.sub(windowWorkspaceIdAtom, followLists),
    store.sub(appStateAtom, () => store.get(appStateAtom) === 'ready' && loadReadyState(root)),
  ]

  let count = 0
  const page: Page = {
    name,
    root,
    actions,
    random,
    show,
    getShownId: () => shownId,
    // For a page named `anna`, "Hello" becomes "Hello anna-1", then "Hello anna-2". The texts stay
    // unique only while pages have different names.
    makeText: (text) => `${text} ${name}-${++count}`,
  }
  return {
    ...page,
    client,
    start: () => checkStart(root),
    getWorkspaceId: () => store.get(windowWorkspaceIdAtom)!,
    takeStep: () => takeStep(page),
    /** The lists of other workspaces are read anew when somebody comes to the window. */
    focus: () => window.dispatchEvent(new Event('focus')),
    read: (opensAll: boolean, usesEngineIds?: boolean) => readView(page, opensAll, usesEngineIds),
    /** As a server does that was started again, or that the window was away from for long. */
    setForgotten: (is: boolean) => (isForgotten = is),
    // The client goes last, because leaving the chat still reports through the actions that no
    // session is viewed.
    close() {
      leave()
      undoLists()
      undos.forEach((undo) => undo())
      client.destroy()
    },
  }
}

export type OpenPage = typeof openPage
export type OpenedPage = ReturnType<OpenPage>
