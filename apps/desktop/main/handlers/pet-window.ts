import { registerHandlers } from '@lumet/server-core/handlers/register-handlers'
import { PET_WINDOW } from '@lumet/shared/protocol/contracts/pet-window'
import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { showSession } from '../notifications'
import type { DesktopHost } from './desktop-host'
import { findOwnWindow } from './own-window'

/** The shell can't open transparent windows that clicks pass through, so the pet has none and the first two do nothing. */
export function registerPetWindowGuiHandlers(server: RpcServer, { windows }: DesktopHost): void {
  registerHandlers(server, PET_WINDOW, {
    setPetWindowEnabled: () => {},
    petWindowSetIgnoreMouse: () => {},
    petFocusSession: async (ctx, sessionId) => {
      const own = findOwnWindow(windows, ctx)
      const workspaceId = own && windows.getWorkspaceForWindow(own.id)
      if (workspaceId && sessionId) await showSession(windows, workspaceId, sessionId)
    },
  })
}
