import { registerHandlers } from '@lumet/server-core/handlers/register-handlers'
import { RPC_CHANNELS } from '@lumet/shared/protocol/channel-names'
import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { showSession } from '../notifications'
import type { DesktopHost } from './desktop-host'
import { findOwnWindow } from './own-window'

const { window } = RPC_CHANNELS

export const GUI_HANDLED_CHANNELS = [
  window.PET_SET_ENABLED,
  window.PET_SET_IGNORE_MOUSE,
  window.PET_FOCUS_SESSION,
] as const

/** The shell can't open transparent windows that clicks pass through, so the pet has none and the first two do nothing. */
export function registerPetWindowGuiHandlers(server: RpcServer, { windows }: DesktopHost): void {
  registerHandlers(server, GUI_HANDLED_CHANNELS, {
    [window.PET_SET_ENABLED]: () => {},
    [window.PET_SET_IGNORE_MOUSE]: () => {},
    [window.PET_FOCUS_SESSION]: async (ctx, sessionId: string) => {
      const own = findOwnWindow(windows, ctx)
      const workspaceId = own && windows.getWorkspaceForWindow(own.id)
      if (workspaceId && sessionId) await showSession(windows, workspaceId, sessionId)
    },
  })
}
