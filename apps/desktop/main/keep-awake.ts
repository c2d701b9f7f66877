/*
 * Counts running sessions and combines the count with the user's setting; each change ends in
 * #update, which calls hold only when the outcome flips.
 */
import { mainLog } from './logs/main-log'

/** Keeps the display on while sessions work, if the user wants that. */
export class KeepAwake {
  readonly #hold: (on: boolean) => void
  #isWanted = false
  #sessionCount = 0
  #isHeld = false

  constructor(hold: (on: boolean) => void) {
    this.#hold = hold
  }

  setKeepAwakeSetting(isWanted: boolean): void {
    this.#isWanted = isWanted
    this.#update()
  }

  onSessionStarted(): void {
    this.#sessionCount++
    this.#update()
  }

  onSessionStopped(): void {
    // A stop without a start must not take the count below zero, or the next start would only
    // bring it back to zero and hold nothing.
    this.#sessionCount = Math.max(0, this.#sessionCount - 1)
    this.#update()
  }

  release(): void {
    this.#sessionCount = 0
    this.#update()
  }

  #update(): void {
    const shouldHold = this.#isWanted && this.#sessionCount > 0
    if (shouldHold === this.#isHeld) return
    this.#isHeld = shouldHold
    this.#hold(shouldHold)
    mainLog.info(`[power] The display ${shouldHold ? 'stays on' : 'may sleep'}`, this.#sessionCount)
  }
}
