type Listener = (argv: string[]) => void

/** Keeps the arguments of further starts until the app is ready to follow them. */
export class LaterStarts {
  readonly #early: string[][] = []
  #listener: Listener | undefined
  #isEnding = false

  /** False when the app is ending: the later start then waits, and runs an app of its own. */
  add = (argv: string[]): boolean => {
    if (this.#isEnding) return false
    if (this.#listener) this.#listener(argv)
    else this.#early.push(argv)
    return true
  }

  end(): void {
    this.#isEnding = true
  }

  follow(listener: Listener): void {
    this.#listener = listener
    for (const argv of this.#early.splice(0)) listener(argv)
  }
}
