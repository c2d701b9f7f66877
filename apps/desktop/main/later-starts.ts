type Listener = (argv: string[]) => void

/** Keeps the arguments of further starts until the app is ready to follow them. */
export class LaterStarts {
  readonly #early: string[][] = []
  #listener: Listener | undefined

  add: Listener = (argv) => {
    if (this.#listener) this.#listener(argv)
    else this.#early.push(argv)
  }

  follow(listener: Listener): void {
    this.#listener = listener
    for (const argv of this.#early.splice(0)) listener(argv)
  }
}
