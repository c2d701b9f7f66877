/** Knows the connection of each window's page to the local server. */
export class WindowClients {
  readonly #byWindow = new Map<number, string>()
  readonly #waiting = new Map<number, Set<(clientId: string) => void>>()

  /** A window that connects again takes the place of its earlier connection. */
  connected(windowId: number, clientId: string): void {
    this.#byWindow.set(windowId, clientId)
    for (const resolve of this.#waiting.get(windowId) ?? []) resolve(clientId)
    this.#waiting.delete(windowId)
  }

  disconnected(clientId: string): void {
    for (const [windowId, id] of this.#byWindow) if (id === clientId) this.#byWindow.delete(windowId)
  }

  find(windowId: number): string | undefined {
    return this.#byWindow.get(windowId)
  }

  /** Nothing when the window has not connected within the time. */
  async waitFor(windowId: number, limitMs: number): Promise<string | undefined> {
    const present = this.find(windowId)
    if (present) return present
    return new Promise((resolve) => {
      const waiting = this.#waiting.get(windowId) ?? new Set()
      this.#waiting.set(windowId, waiting.add(resolve))
      setTimeout(() => {
        waiting.delete(resolve)
        resolve(undefined)
      }, limitMs).unref()
    })
  }
}
