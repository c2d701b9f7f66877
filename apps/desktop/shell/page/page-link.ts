/**
 * What a window's page script has of the main process. The script's entry (`bridge/bootstrap.ts`) calls
 * `startPage((link) => ({ desktopApi: … }))`: the link lives in that closure alone, and what the function
 * gives back becomes frozen properties of the page's window. It all happens before the page's first
 * script; values that must stand by then are asked for with `ask`. Only the page's top frame gets a link.
 */
export interface PageLink {
  readonly windowId: number
  /** Asks the main process; rejects with its error text. */
  call(name: string, ...args: unknown[]): Promise<unknown>
  /** One way. */
  tell(name: string, ...args: unknown[]): void
  /** Blocks the page until the main process has answered; throws its error text. */
  ask(name: string, ...args: unknown[]): unknown
  /** Hears what the main process sends to this window. */
  on(name: string, listener: (...args: unknown[]) => void): () => void
  /** The path of a file that the user picked or dropped; null for any other file. */
  getFilePath(file: File): string | null
}
