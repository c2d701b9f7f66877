import type { DebuggerPipe } from './debugger-pipe'

/** What the app's own pages may do without asking the user. */
export class PagePermissions {
  readonly #settings = new Map([
    ['notifications', 'granted'],
    ['microphone', 'denied'],
  ])
  readonly #origin: string
  #browser: DebuggerPipe | undefined

  constructor(origin: string) {
    this.#origin = origin
  }

  allowMicrophone(on: boolean): void {
    this.#settings.set('microphone', on ? 'granted' : 'denied')
    if (this.#browser) this.applyTo(this.#browser)
  }

  /** A browser forgets them when it ends. */
  applyTo(browser: DebuggerPipe): void {
    this.#browser = browser
    for (const [name, setting] of this.#settings) {
      browser
        .send('Browser.setPermission', { permission: { name }, setting, origin: this.#origin })
        .catch(() => {
          // The browser has ended.
        })
    }
  }
}
