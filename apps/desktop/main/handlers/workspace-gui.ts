import { registerHandlers } from '@lumet/server-core/handlers/register-handlers'
import { RPC_CHANNELS } from '@lumet/shared/protocol/channel-names'
import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { DEEP_LINK_SCHEME } from '@lumet/shared/utils/external-url'
import { testRemoteConnection } from '../remote-servers/test-remote-connection'
import type { DesktopHost } from './desktop-host'
import { findOwnWindow } from './own-window'

const { remote, window } = RPC_CHANNELS

export const GUI_HANDLED_CHANNELS = [
  remote.TEST_CONNECTION,
  window.OPEN_WORKSPACE,
  window.OPEN_SESSION_IN_NEW_WINDOW,
  window.CLOSE,
  window.CONFIRM_CLOSE,
  window.CANCEL_CLOSE,
  window.SET_TRAFFIC_LIGHTS,
] as const

/** Opening and closing windows, and the look at another server before a workspace of it is added. */
export function registerWorkspaceGuiHandlers(server: RpcServer, { windows }: DesktopHost): void {
  registerHandlers(server, GUI_HANDLED_CHANNELS, {
    [remote.TEST_CONNECTION]: (_ctx, url: string, token: string) => testRemoteConnection(url, token),
    [window.OPEN_WORKSPACE]: async (_ctx, workspaceId: string) => {
      await windows.focusOrCreateWindow(workspaceId)
    },
    [window.OPEN_SESSION_IN_NEW_WINDOW]: async (_ctx, workspaceId: string, sessionId: string) => {
      const initialDeepLink = `${DEEP_LINK_SCHEME}://allSessions/session/${sessionId}`
      await windows.createWindow({ workspaceId, focused: true, initialDeepLink })
    },
    [window.CLOSE]: (ctx) => {
      const own = findOwnWindow(windows, ctx)
      if (own) windows.closeWindow(own.id)
    },
    [window.CONFIRM_CLOSE]: (ctx) => {
      const own = findOwnWindow(windows, ctx)
      if (own) windows.forceCloseWindow(own.id)
    },
    [window.CANCEL_CLOSE]: (ctx) => {
      const own = findOwnWindow(windows, ctx)
      if (own) windows.cancelPendingClose(own.id)
    },
    // The system draws the frame of every window, with its buttons.
    [window.SET_TRAFFIC_LIGHTS]: () => {},
  })
}
