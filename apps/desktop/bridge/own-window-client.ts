/*
 * Splits the traffic of one client between the main process and the server. Calls on the window
 * channels go to `main`, other calls to the wrapped client, whose connection state is also the one
 * reported. Pushes may come from either side, so `on` registers a callback with both.
 */
import { SYSTEM } from '@lumet/shared/protocol/contracts/system'
import { SYSTEM_GUI } from '@lumet/shared/protocol/contracts/system-gui'
import { THEMES } from '@lumet/shared/protocol/contracts/themes'
import { WINDOW_DRAG } from '@lumet/shared/protocol/contracts/window-drag'
import { WORKSPACE_GUI } from '@lumet/shared/protocol/contracts/workspace-gui'
import { WORKSPACES } from '@lumet/shared/protocol/contracts/workspaces'
import { parseDeepLink } from '@lumet/shared/protocol/deep-link'
import type { TransportClient } from '../transport/transport-client'
import type { MainProcess } from './main-process'

const { broadcastThemePreferences } = THEMES
/**
 * Of the theme channels only the broadcast is listed here; the rest still reach the server.
 */
const OWN_CHANNELS = new Set(
  Object.values({ ...SYSTEM_GUI, ...WORKSPACE_GUI, ...WINDOW_DRAG, broadcastThemePreferences }).map(
    ({ channel }) => channel,
  ),
)

/** For an app that runs no server: what concerns its windows goes to the main process, all else to the server elsewhere. */
export function withOwnWindow(client: TransportClient, main: MainProcess): TransportClient {
  const listeners = new Map<string, Set<(...args: unknown[]) => void>>()
  // One subscription serves all channels; a push on a channel without listeners runs the loop over
  // an empty list.
  main.on('window:push', (channel, ...args) => {
    for (const listener of listeners.get(channel) ?? []) listener(...args)
  })
  return {
    async invoke(channel, ...args) {
      if (OWN_CHANNELS.has(channel)) return main.call('window:invoke', channel, ...args)
      // The server elsewhere may not open windows here, and would lead those of colleagues to the workspace's page.
      if (channel === SYSTEM.openUrl.channel && isForWindows(String(args[0])))
        return main.call('shell:openExternal', String(args[0]))
      // A switch that fails rejects here, so the main process is not told of a workspace that was
      // never switched to.
      const result = await client.invoke(channel, ...args)
      if (channel === WORKSPACES.switchWorkspace.channel) main.tell('window:showsWorkspace', String(args[0]))
      return result
    },
    on(channel, callback) {
      const heard = listeners.get(channel) ?? new Set()
      listeners.set(channel, heard.add(callback))
      const undo = client.on(channel, callback)
      // Both registrations have to end together, or the callback would still hear one of the two
      // sources.
      return () => {
        heard.delete(callback)
        undo()
      }
    },
    isChannelAvailable: (channel) => OWN_CHANNELS.has(channel) || client.isChannelAvailable(channel),
    handleCapability: (...capability) => client.handleCapability(...capability),
    getConnectionState: () => client.getConnectionState(),
    onConnectionStateChanged: (callback) => client.onConnectionStateChanged(callback),
    reconnectNow: () => client.reconnectNow(),
  }
}

/**
 * An address that yields no deep link falls back to an empty object and gives false, so `openUrl`
 * goes to the server like other calls.
 */
function isForWindows(url: string): boolean {
  const { windowMode, workspaceId } = parseDeepLink(url) ?? {}
  return windowMode !== undefined || workspaceId !== undefined
}
