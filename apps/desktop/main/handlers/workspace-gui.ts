import { registerHandlers } from '@lumet/server-core/handlers/register-handlers'
import { WORKSPACE_GUI } from '@lumet/shared/protocol/contracts/workspace-gui'
import type { RequestContext, RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { DEEP_LINK_SCHEME } from '@lumet/shared/utils/external-url'
import { testRemoteConnection } from '../remote-servers/test-remote-connection'
import type { WindowHost } from './desktop-host'
import { findOwnWindow } from './own-window'

/** Opening and closing windows, and the look at another server before a workspace of it is added. */
export function registerWorkspaceGuiHandlers(server: RpcServer, { windows }: WindowHost): void {
  /** The new window would open here, not where the user of another machine sits. */
  const requireOwnWindow = (ctx: RequestContext): void => {
    if (!findOwnWindow(windows, ctx)) throw new Error('Windows open on the machine of their server only')
  }

  registerHandlers(server, WORKSPACE_GUI, {
    testRemoteConnection: (_ctx, url, token) => testRemoteConnection(url, token),
    openWorkspace: async (ctx, workspaceId) => {
      requireOwnWindow(ctx)
      await windows.focusOrCreateWindow(workspaceId)
    },
    openSessionInNewWindow: async (ctx, workspaceId, sessionId) => {
      requireOwnWindow(ctx)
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
