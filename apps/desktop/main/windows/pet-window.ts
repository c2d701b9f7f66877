import { getPetEnabled, getPetWindowBounds, setPetWindowBounds } from '@lumet/shared/config/app-settings'
import { PET_WINDOW, type PetPlace } from '@lumet/shared/protocol/contracts/pet-window'
import type { Win } from '../../shell/shell-types'
import { mainLog } from '../logs/main-log'
import type { WindowManager } from './window-manager'

/** Dragging tells many places, of which the last one is kept. */
const STORE_AFTER_MS = 500
const COMES_WITHIN_MS = 5000

/** There is one pet. A window's page shows it, and it ends with that page. */
export class PetWindow {
  readonly #windows: WindowManager
  #owner: Win | undefined
  #forgetOwner = () => {}
  #storing: NodeJS.Timeout | undefined
  /** Until then, a place that the page tells is that of a window that came up while the user wrote in the owner. */
  #keysTakenUntil = 0

  constructor(windows: WindowManager) {
    this.#windows = windows
  }

  get owner(): Win | undefined {
    return this.#owner
  }

  async showIn(window: Win): Promise<void> {
    if (this.#owner !== window) {
      this.hide()
      this.#owner = window
      this.#forgetOwner = window.on('closed', () => this.#moveOn())
    }
    const hadFocus = this.#windows.getFocusedWindow() === window
    await window.allowSmallWindow()
    // It may have been switched off, or have gone to another window.
    if (this.#owner !== window) return
    this.#keysTakenUntil = hadFocus ? Date.now() + COMES_WITHIN_MS : 0
    this.#windows.pushToWindow(window, PET_WINDOW.onPetWindowWanted, true, getPetWindowBounds())
  }

  hide(): void {
    this.#forgetOwner()
    if (this.#owner) this.#windows.pushToWindow(this.#owner, PET_WINDOW.onPetWindowWanted, false)
    this.#owner = undefined
  }

  place(place: PetPlace): void {
    const { x, y, width, height } = place
    if (![x, y, width, height].every(Number.isFinite)) return
    this.#owner?.placeSmallWindow(place)
    // Desktops give the keys to a new window, of which the owner may have heard already.
    const focused = this.#windows.getFocusedWindow() ?? this.#owner
    if (Date.now() < this.#keysTakenUntil && focused === this.#owner) this.#owner?.focus()
    this.#keysTakenUntil = 0
    clearTimeout(this.#storing)
    const store = () => setPetWindowBounds({ x: x + width, y: y + height })
    this.#storing = setTimeout(store, STORE_AFTER_MS)
    this.#storing.unref()
  }

  #moveOn(): void {
    this.#owner = undefined
    const next = this.#windows.getLastActiveWindow()
    if (!next || !getPetEnabled()) return
    this.showIn(next).catch((error) => mainLog.warn('The pet found no other window:', error))
  }
}
