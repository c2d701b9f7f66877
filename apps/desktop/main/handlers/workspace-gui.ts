import { registerHandlers } from '@lumet/server-core/handlers/register-handlers'
import { WORKSPACE_GUI } from '@lumet/shared/protocol/contracts/workspace-gui'
import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { DEEP_LINK_SCHEME } from '@lumet/shared/utils/external-url'
import { testRemoteConnection } from '../remote-servers/test-remote-connection'
import type { DesktopHost } from './desktop-host'
import { findOwnWindow } from './own-window'

/** Opening and closing windows, and the look at another server before a workspace of it is added. */
export function registerWorkspaceGuiHandlers(server: RpcServer, { windows }: DesktopHost): void {
  registerHandlers(server, WORKSPACE_GUI, {
    testRemoteConnection: (_ctx, url, token) => testRemoteConnection(url, token),
    openWorkspace: async (_ctx, workspaceId) => {
      await windows.focusOrCreateWindow(workspaceId)
    },
    openSessionInNewWindow: async (_ctx, workspaceId, sessionId) => {
      const initialDeepLink = `${DEEP_LINK_SCHEME}://allSessions/session/${sessionId}`
      await windows.createWindow({ workspaceId, focused: true, initialDeepLink })
    },
    closeWindow: (ctx) => {
      const own = findOwnWindow(windows, ctx)
      if (own) windows.closeWindow(own.id)
    },
    confirmCloseWindow: (ctx) => {
      const own = findOwnWindow(windows, ctx)
      if (own) windows.forceCloseWindow(own.id)
    },
    cancelCloseWindow: (ctx) => {
      const own = findOwnWindow(windows, ctx)
      if (own) windows.cancelPendingClose(own.id)
    },
    // The system draws the frame of every window, with its buttons.
    setTrafficLightsVisible: () => {},
  })
}
