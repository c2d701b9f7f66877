/*
 * Lets the app's own windows steer one shared PetWindow, which is made once at registration.
 * Showing it makes a window its owner, and only calls from the owner may place it or report it
 * closed. Calls from elsewhere are ignored without an error.
 */
import { registerHandlers } from '@lumet/server-core/handlers/register-handlers'
import { setPetEnabled } from '@lumet/shared/config/app-settings'
import { APP_SETTINGS } from '@lumet/shared/protocol/contracts/app-settings'
import { PET_WINDOW } from '@lumet/shared/protocol/contracts/pet-window'
import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { handleNotificationClick } from '../windows/notifications'
import { PetWindow } from '../windows/pet-window'
import type { DesktopHost } from './desktop-host'
import { findOwnWindow } from './own-window'

export function registerPetWindowGuiHandlers(server: RpcServer, { windows }: DesktopHost): void {
  const pet = new PetWindow(windows)
  registerHandlers(server, PET_WINDOW, {
    setPetWindowEnabled: async (ctx, isEnabled) => {
      const own = findOwnWindow(windows, ctx)
      if (own && isEnabled) await pet.showIn(own)
      else if (own) pet.hide()
    },
    placePetWindow: (ctx, place) => {
      // The owner is checked first, because a foreign caller has null for a window, which must not
      // match a missing owner.
      if (pet.owner && findOwnWindow(windows, ctx) === pet.owner) pet.place(place)
    },
    petWindowClosed: (ctx) => {
      if (!pet.owner || findOwnWindow(windows, ctx) !== pet.owner) return
      pet.hide()
      // Closing the pet also turns the setting off, unlike merely hiding it, so all clients are
      // told the new value.
      setPetEnabled(false)
      server.push(APP_SETTINGS.onPetEnabledChanged, { to: 'all' }, false)
    },
    petFocusSession: async (ctx, sessionId) => {
      const own = findOwnWindow(windows, ctx)
      const workspaceId = own && windows.getWorkspaceForWindow(own.id)
      if (workspaceId && sessionId) await handleNotificationClick(windows, workspaceId, sessionId)
    },
  })
}
