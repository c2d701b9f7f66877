import { ensureGlobalConfigExists } from '@lumet/server-core/runtime/config-artifacts'
import type { PlatformServices } from '@lumet/server-core/runtime/platform-services'
import { getConfigPath } from '@lumet/shared/config/global-config'
import type { ThemePreferences } from '@lumet/shared/config/appearance/themes'
import { THEMES } from '@lumet/shared/protocol/contracts/themes'
import type { HandlerFn, PushTarget, RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { isAbsent } from '@lumet/shared/utils/regular-files'
import type { Win } from '../../shell/shell-types'
import { saveWindowState } from '../windows/window-state'
import { registerSystemGuiHandlers } from './system-gui'
import type { WindowHost } from './desktop-host'
import { registerWindowDragGuiHandlers } from './window-drag'
import { registerWorkspaceGuiHandlers } from './workspace-gui'

/** Each window has one page, which needs no other name. */
const clientIdOf = ({ id }: Pick<Win, 'id'>): string => `window-${id}`

/**
 * An app that runs no server still owns its windows, with their menus and notifications: for these its pages ask the
 * main process itself. Gives back what a page that begins is to be announced with.
 */
export function serveOwnWindows(host: WindowHost, platform: PlatformServices): (window: Win) => void {
  const { shell, windows } = host
  // Where no server of this user has ever run, no choice would be kept.
  if (isAbsent(getConfigPath())) ensureGlobalConfigExists(platform)
  const handlers = new Map<string, HandlerFn>()
  const isMeant = (window: Win, target: PushTarget) => {
    if (target.to === 'client') return clientIdOf(window) === target.clientId
    return target.to === 'all' || windows.getWorkspaceForWindow(window.id) === target.workspaceId
  }
  const server: RpcServer = {
    handle: (channel, handler) => void handlers.set(channel, handler),
    push: (push, target, ...args) => {
      for (const { window } of windows.getAllWindows()) {
        if (isMeant(window, target)) window.send('window:push', push.channel, ...args)
      }
    },
    invokeClient: (_clientId, channel) => Promise.reject(new Error(`No page serves ${channel}`)),
  }
  registerSystemGuiHandlers(server, { platform }, host)
  registerWorkspaceGuiHandlers(server, host)
  registerWindowDragGuiHandlers(server, host)
  // Through the server, one user's look would become that of everybody.
  server.handle(THEMES.broadcastThemePreferences.channel, (_ctx, preferences: ThemePreferences) =>
    server.push(THEMES.onThemePreferencesChange, { to: 'all' }, preferences),
  )
  windows.setRpcEventSink(server.push)

  shell.handle('window:invoke', (window, channel, ...args) => {
    const handler = handlers.get(channel as string)
    if (!handler) throw new Error(`No handler for ${String(channel)}`)
    const workspaceId = windows.getWorkspaceForWindow(window.id)
    return handler({ clientId: clientIdOf(window), workspaceId, webContentsId: window.id }, ...args)
  })
  shell.handle('window:showsWorkspace', (window, workspaceId) => {
    windows.updateWindowWorkspace(window.id, String(workspaceId))
    saveWindowState({ windows: [], lastFocusedWorkspaceId: String(workspaceId) })
  })
  return (window) => windows.clients.connected(window.id, clientIdOf(window))
}
