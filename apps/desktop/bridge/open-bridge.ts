/*
 * Builds `desktopApi` for a window of the app from two sources: calls that travel to a server, and
 * operations that the bridge does itself or asks of the main process. The setup comes first, since
 * it names the server; then the connection is opened, the handlers for the servers' requests are
 * added, and the API is put on top. All of it happens in one run, without waiting for the line.
 */
import { ALL_CONTRACTS } from '@lumet/shared/protocol/all-contracts'
import { invoke } from '@lumet/shared/protocol/contract'
import { ONBOARDING } from '@lumet/shared/protocol/contracts/onboarding'
import type { PageLink } from '../shell/page/page-link'
import { buildClientApi } from '../transport/build-client-api'
import type { BridgeOperations, DesktopApi } from '../transport/desktop-api'
import type { TransportClient } from '../transport/transport-client'
import { answerServers } from './answer-servers'
import { connectWindow } from './connect-window'
import { holdNavigation } from './hold-navigation'
import type { MainProcess } from './main-process'
import type { WindowSetup } from './main-requests'
import { withOwnWindow } from './own-window-client'
import { openPaneView } from './pane-view'
import { performOAuth } from './perform-oauth'
import { reportTransportStatus } from './transport-status'

/** Connects a window that has begun to load, and makes what its page's scripts see. */
export function openBridge(link: PageLink): { desktopApi: DesktopApi; forceCompositorRefresh: () => void } {
  const main = link as MainProcess
  // Blocks the page until the main process answers, so the API can be complete before other
  // scripts look for it.
  const setup = main.ask('window:getSetup')
  const connected = connectWindow(setup.server, main.windowId)
  // A thin client has no server of its own machine, so calls that concern its window need the main
  // process beside the connection.
  const client = setup.server.kind === 'only' ? withOwnWindow(connected, main) : connected
  // The line is already opening, but its events can't arrive before this run ends, so no request
  // comes too early for these handlers.
  answerServers(client, main)
  reportTransportStatus(client, main)
  const calls = {
    invoke: (channel: string, ...args: unknown[]) => client.invoke(channel, ...args),
    on: holdNavigation(client),
  }
  const channels = buildClientApi(calls, ALL_CONTRACTS, (channel) => client.isChannelAvailable(channel))
  // Freezing an object does not reach the objects inside it, so this nested one is frozen by
  // itself.
  Object.freeze(channels.browserPane)
  // The bridge's operations are spread last and win over a channel method of the same name.
  const desktopApi = { ...channels, ...bridgeOperations(client, main, setup) } as DesktopApi
  return { desktopApi, forceCompositorRefresh }
}

function bridgeOperations(
  client: TransportClient,
  main: MainProcess,
  { server, systemWarnings, isServerModeOffered, optionalViews }: WindowSetup,
): BridgeOperations {
  return {
    getRuntimeEnvironment: () => 'desktop',
    getSetupNeeds: async () => (await invoke(client, ONBOARDING.getAuthState)).setupNeeds,
    getTransportConnectionState: async () => client.getConnectionState(),
    onTransportConnectionStateChanged: (callback) => client.onConnectionStateChanged(callback),
    reconnectTransport: async () => client.reconnectNow(),
    getVoiceStreamUrl: () => main.ask('voice:getStreamUrl'),
    performOAuth: (request) => performOAuth(request, client, main),
    removeWorkspace: (workspaceId) => main.call('workspace:remove', workspaceId),
    setWorkspacePinned: (workspaceId, pinned) => main.call('workspace:setPinned', workspaceId, pinned),
    invokeOnServer: (url, token, channel, ...args) =>
      main.call('server:invokeOnServer', url, token, channel, ...args),
    importResourcesHere: (workspaceId, bundle) => main.call('resources:importHere', workspaceId, bundle),
    // A session sent alone counts as number 0 of 1.
    transferSessionToWorkspace: (sessionId, targetWorkspaceId, sessionIndex = 0, sessionCount = 1) =>
      main.call(
        'session:transferToRemoteWorkspace',
        sessionId,
        targetWorkspaceId,
        sessionIndex,
        sessionCount,
      ),
    onTransferProgress: (callback) => main.on('transfer:progress', callback),
    isServerModeOffered: () => isServerModeOffered,
    // Decided by the kind of setup, not by the address.
    isServerElsewhere: () => server.kind === 'only',
    isViewOffered: (name) => optionalViews.includes(name),
    // A copy, so a page that changes its answer does not change the next one.
    getSystemWarnings: async () => ({ ...systemWarnings }),
    changeLanguage: (language) => main.call('app:changeLanguage', language),
    reportPageError: (error) => main.tell('page:error', error),
    getFilePath: (file) => main.getFilePath(file),
    paneView: openPaneView(main),
  }
}

/** Makes the browser paint the whole window anew. */
function forceCompositorRefresh(): void {
  // The hint is set now and taken back just before the next frame; left in place, it would keep
  // affecting how the page is laid out and drawn.
  const { style } = document.documentElement
  style.willChange = 'transform'
  requestAnimationFrame(() => (style.willChange = ''))
}
