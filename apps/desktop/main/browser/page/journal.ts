import { cutText } from '@lumet/core/cut-text'
import type { ConsoleEntry, NetworkEntry } from '@lumet/shared/protocol/browser-page'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Pane } from '../../../shell/shell-types'

const KEPT = 500
/** Of a message in the console. 500 whole ones of a page that writes its data there would fill the memory. */
const MAX_LENGTH = 20_000
const QUIET_MS = 500
const LOOK_MS = 100
/** Older requests are streams, which never end. */
const STREAM_AFTER_MS = 10_000

interface RemoteValue {
  value?: unknown
  description?: string
  type: string
}

interface RunningRequest {
  entry: NetworkEntry
  since: number
}

/** What the page wrote to its console and asked of the network, from the first time on that an agent works in it. */
export class PageJournal {
  readonly console: ConsoleEntry[] = []
  readonly network: NetworkEntry[] = []
  readonly #running = new Map<string, RunningRequest>()
  #lastChange = Date.now()

  async follow(pane: Pane): Promise<void> {
    await Promise.all(['Runtime', 'Network'].map((domain) => pane.enable(domain)))
  }

  async untilQuiet(limitMs: number): Promise<void> {
    const end = Date.now() + limitMs
    while (!this.#isQuiet()) {
      if (Date.now() > end) throw new Error(`The network was not idle within ${limitMs / 1000} s.`)
      await sleep(LOOK_MS)
    }
  }

  /** Whether something sent since then waits for its answer, such as an order. To ask for a page or picture changes nothing. */
  isSending(since: number): boolean {
    return [...this.#running.values()].some(
      ({ entry, since: began }) =>
        began >= since && entry.status === undefined && !/^(GET|HEAD|OPTIONS)$/.test(entry.method),
    )
  }

  onEvent(method: string, params: Record<string, unknown>): void {
    if (method === 'Runtime.consoleAPICalled') {
      const { type, args } = params as { type: string; args: RemoteValue[] }
      this.write(type, args.map(describe).join(' '))
    } else if (method === 'Runtime.exceptionThrown') {
      const { text, exception } = params.exceptionDetails as { text: string; exception?: RemoteValue }
      this.write('error', exception?.description ?? text)
    } else if (method.startsWith('Network.')) {
      this.#onRequest(method, String(params.requestId), params)
    }
  }

  write(level: string, text: string): void {
    // A mere slice would hold on to the whole.
    const start = text.length > MAX_LENGTH ? Buffer.from(cutText(text, MAX_LENGTH)).toString() : text
    keep(this.console, { level, text: start })
  }

  #isQuiet(): boolean {
    const now = Date.now()
    const isBusy = [...this.#running.values()].some(({ since }) => now - since < STREAM_AFTER_MS)
    return !isBusy && now - this.#lastChange >= QUIET_MS
  }

  #onRequest(method: string, id: string, params: Record<string, unknown>): void {
    const running = this.#running.get(id)
    if (method === 'Network.requestWillBeSent') {
      const {
        request,
        type = 'Other',
        redirectResponse,
      } = params as {
        request: { method: string; url: string }
        type?: string
        redirectResponse?: { status: number }
      }
      // The next address is asked for under the same id.
      if (running && redirectResponse) running.entry.status = redirectResponse.status
      const entry = { method: request.method, url: request.url, type }
      keep(this.network, entry)
      this.#running.set(id, { entry, since: Date.now() })
    } else if (!running) return
    else if (method === 'Network.responseReceived') {
      running.entry.status = (params.response as { status: number }).status
    } else if (method === 'Network.loadingFinished') this.#running.delete(id)
    else if (method === 'Network.loadingFailed') {
      running.entry.error = params.errorText as string
      this.#running.delete(id)
    } else return
    this.#lastChange = Date.now()
  }
}

function describe({ value, description, type }: RemoteValue): string {
  return value === undefined
    ? (description ?? type)
    : typeof value === 'string'
      ? value
      : JSON.stringify(value)
}

function keep<Entry>(entries: Entry[], entry: Entry): void {
  entries.push(entry)
  if (entries.length > KEPT) entries.shift()
}
