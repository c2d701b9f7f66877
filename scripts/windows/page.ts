/*
 * Runs the app's own client, store and operations for one window, without drawing anything.
 * Requests go from the root through a stand-alone desktop API to a routed client, which reaches
 * the window's own server and, where the workspace is remote, another one. Events and replies
 * change the store, and subscriptions there load chats and lists. A caller opens the page, awaits
 * start, then takes steps or reads the view, and closes it at the end so that timers and
 * connections don't outlive it.
 */
import { decodeFrame, encodeFrame } from '@lumet/server-core/transport/frame-codec'
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import type { RemoteServerConfig } from '@lumet/shared/config/workspaces/workspace-types'
import { setupI18n } from '@lumet/shared/i18n/setup'
import { ALL_CONTRACTS } from '@lumet/shared/protocol/all-contracts'
import type { SetupNeeds } from '@lumet/shared/protocol/app-requests'
import type { TransportMode } from '@lumet/shared/protocol/connection-state'
import { createStore } from 'jotai'
import { NEW_SESSION_DRAFT_ID } from '@/atoms/page-cells'
import { ensureSessionMessagesLoadedAtom } from '@/atoms/session-messages'
import { loadedSessionsAtom } from '@/atoms/sessions'
import { showMessagesAtom } from '@/atoms/shown-messages'
import { appStateAtom, windowWorkspaceAtom, windowWorkspaceIdAtom } from '@/atoms/window-state'
import { createRoot, startRoot } from '@/operations/create-root'
import type { Root } from '@/operations/root'
import { createSessionActions } from '@/operations/session-actions'
import { checkStart, loadReadyState } from '@/operations/start-up'
import { followWorkspaceLists } from '@/operations/workspace-lists'
import { buildClientApi } from '../../apps/desktop/transport/build-client-api'
import { OVERTAKABLE } from '../../apps/desktop/bridge/connect-window'
import { withRemoteServer } from '../../apps/desktop/main/remote-servers/connect-to-remote'
import type { DesktopApi } from '../../apps/desktop/transport/desktop-api'
import { RoutedClient } from '../../apps/desktop/transport/routed-client'
import type { Random } from '../random'
import { takeStep } from './steps'
import { readView } from './view'

/**
 * The name is also the client's writer, a mark in the texts it makes and its label in the log, so
 * windows that run together need different names.
 */
export interface PageOptions {
  url: string
  token: string
  workspaceId: string
  /** Where the workspace is on another server. */
  remoteServer?: RemoteServerConfig
  /** Who sits there. */
  name: string
  /** How many of its steps lead to another workspace, beside the usual ones. */
  roaming?: number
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
  roaming: number
  /**
   * Null stands for the new chat, both here and in getShownId.
   */
  show: (id: string | null) => void
  getShownId: () => string | null
  /** A text that nobody else writes, and that says on which server it was written. */
  makeText: (text: string) => string
}

/**
 * These are left out of the log only; the app still handles them.
 */
const QUIET_EVENTS = ['text_delta', 'usage_update', 'available_commands_update']
const RETRY_DELAYS_MS = [400, 1200]

/** A window's page without what it draws: its state, its operations and its line are the app's own. */
export function openPage({ url, name, random, remoteServer, roaming = 0, ...options }: PageOptions) {
  void setupI18n([])
  let isForgotten = false
  const clients: ReturnType<typeof createNodeRpcClient>[] = []
  const connect = (to: string, more: Pick<PageOptions, 'token' | 'workspaceId' | 'mode'>) => {
    const client = createNodeRpcClient(to, {
      ...more,
      writer: name,
      requestTimeout: 60_000,
      overtakable: more.mode === 'remote' ? OVERTAKABLE : undefined,
      maxReconnectDelay: 1500,
      connectTimeout: 5000,
      codec: {
        // While the window counts as forgotten, its handshake doesn't name the earlier client, so
        // the server can't take it for a reconnect and the page has to recover as a new one.
        encode: (envelope) =>
          encodeFrame(
            isForgotten && envelope.type === 'handshake'
              ? { ...envelope, reconnectClientId: undefined }
              : envelope,
          ),
        decode: (frame) => decodeFrame(frame as Buffer),
      },
    })
    // Clients made later by the factory land here too, so close reaches them all.
    clients.push(client)
    client.connect()
    return client
  }
  const connectRemote = ({ url, token, remoteWorkspaceId }: RemoteServerConfig) =>
    connect(url, { token, workspaceId: remoteWorkspaceId, mode: 'remote' })
  const ownClient = connect(url, options)
  // Without a remote server both routes use the same client, and no second connection is opened.
  const client = new RoutedClient(ownClient, remoteServer ? connectRemote(remoteServer) : ownClient)
  if (remoteServer) client.setWorkspaceMapping(options.workspaceId, remoteServer.remoteWorkspaceId)
  client.setClientFactory(connectRemote)
  // The contracts give most of the API; the entries after the spread replace or add what a desktop
  // shell would answer, so they have to stay below it.
  const api = {
    ...buildClientApi(client, ALL_CONTRACTS, (channel) => client.isChannelAvailable(channel)),
    getRuntimeEnvironment: () => 'desktop',
    getSetupNeeds: async () =>
      ((await client.invoke('onboarding:getAuthState')) as { setupNeeds: SetupNeeds }).setupNeeds,
    getTransportConnectionState: async () => client.getConnectionState(),
    onTransportConnectionStateChanged: (callback) => client.onConnectionStateChanged(callback),
    getSystemWarnings: async () => ({ vcredistMissing: false }),
    invokeOnServer: (to: string, token: string, channel: string, ...args: unknown[]) =>
      withRemoteServer({ url: to, token }, (other) => other.invoke(channel, ...args)),
    getWindowFocusState: async () => true,
    onWindowFocusChange: () => () => {},
    onNotificationNavigate: () => () => {},
  } as Partial<DesktopApi> as DesktopApi
  // This is the window object handed in by openWindow, so pages in one process don't overwrite
  // each other's API.
  window.desktopApi = api

  const store = createStore()
  let shownId: string | null = null
  let leave = () => {}
  // The old chat is left before the new one is entered, as leaving reports null as the viewed
  // chat; the other way round, that would wipe out the new report. Showing the same chat again
  // does nothing.
  const show = (id: string | null) => {
    if (id === shownId) return
    leave()
    shownId = id
    leave = id ? showChat(id) : () => {}
  }
  const root = createRoot(store, api, {
    getSelectedSessionId: () => shownId,
    isAtChats: () => true,
    // Moves on only if the replaced chat is the one on show; another chat stays where it is.
    replaceSession: (id, newId) => id === shownId && show(newId),
    showSession: show,
    showNewChat: () => show(null),
  })
  const actions = createSessionActions(root)

  /** What the chat's page does beside drawing it. */
  function showChat(id: string): () => void {
    const hide = store.set(showMessagesAtom, id)
    let isShown = true
    let wasLoaded: boolean | undefined
    // Tries up to three times: at once, 400 ms after the first failure and 1200 ms after the
    // second. Leaving the chat ends the retries.
    const load = (failures = 0): void => {
      if (!isShown) return
      store.set(ensureSessionMessagesLoadedAtom, id).catch(() => {
        if (failures < RETRY_DELAYS_MS.length) setTimeout(() => load(failures + 1), RETRY_DELAYS_MS[failures])
      })
    }
    const follow = () => {
      const isLoaded = store.get(loadedSessionsAtom).has(id)
      // wasLoaded starts undefined, so the first call loads in any case. Later a change in either
      // direction loads again, for instance when the messages were dropped. The microtask keeps
      // the store from being set within its own subscription.
      if (isLoaded !== wasLoaded) queueMicrotask(load)
      wasLoaded = isLoaded
    }
    follow()
    // Told again after each reconnect below, since a server that forgot the window no longer knows
    // what it views.
    actions.onSetActiveViewingSession(id)
    const undos = [
      store.sub(loadedSessionsAtom, follow),
      api.onReconnected(() => actions.onSetActiveViewingSession(id)),
    ]
    return () => {
      // Comes first, so that a retry still waiting on its timer finds the chat gone.
      isShown = false
      undos.forEach((undo) => undo())
      hide()
      actions.onSetActiveViewingSession(null)
    }
  }

  let undoLists = () => {}
  // Drops the subscriptions of the previous workspace before following the present one; otherwise
  // they would pile up with each switch.
  const followLists = () => {
    undoLists()
    undoLists = followWorkspaceLists(store, store.get(windowWorkspaceIdAtom))
  }
  followLists()
  const undos = [
    api.onSessionEvent(({ type, sessionId, ...event }) => {
      if (!QUIET_EVENTS.includes(type))
        console.log('event', type, sessionId, JSON.stringify(event).slice(0, 200))
    }),
    startRoot(root),
    store.sub(windowWorkspaceIdAtom, followLists),
    store.sub(appStateAtom, () => store.get(appStateAtom) === 'ready' && loadReadyState(root)),
  ]

  // A page that comes after a reload must not use the same numbers again.
  let count = Date.now() % 1e8
  const page: Page = {
    name,
    root,
    actions,
    random,
    show,
    getShownId: () => shownId,
    roaming,
    // Ann's "hello" becomes something like "hello Ann-12345679_near_". The underscore after the
    // number keeps a search for 12 from also finding 123.
    makeText: (text) => {
      // The list of workspaces may still be on its way.
      const { remoteServer: isFar } = store.get(windowWorkspaceAtom) ?? { remoteServer }
      // Far or near is decided at the time of writing, as the window may have moved to another
      // workspace since it was opened.
      return `${text} ${name}-${++count}_${isFar ? 'far' : 'near'}_`
    },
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
    /** What could not be sent where it was written. */
    takeGivenBack: () => {
      const text = root.drafts.getText(NEW_SESSION_DRAFT_ID)
      // Emptied after reading, so the same text isn't handed back twice.
      root.drafts.setText(NEW_SESSION_DRAFT_ID, '')
      return text
    },
    leave: () => void window.dispatchEvent(new Event('pagehide')),
    close() {
      // This is the variable that leaves the shown chat, not the leave method above, which only
      // sends pagehide. It runs while the clients still live, because it makes a last call to the
      // server.
      leave()
      undoLists()
      undos.forEach((undo) => undo())
      clients.forEach((each) => each.destroy())
    },
  }
}

/**
 * The function itself is loaded from the built page.cjs, so open-windows.ts needs only these types
 * from here.
 */
export type OpenPage = typeof openPage
export type OpenedPage = ReturnType<OpenPage>
