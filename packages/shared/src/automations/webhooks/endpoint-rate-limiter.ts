const WINDOW_MS = 60_000

/** Keeps a workspace from flooding one server with requests. */
export class EndpointRateLimiter {
  /** By origin: when its requests of the last minute went out. */
  readonly #requests = new Map<string, number[]>()

  constructor(private readonly maxPerMinute = 30) {}

  /** Counts the request when it may go out. */
  allow(url: string, now = Date.now()): boolean {
    for (const [origin, times] of this.#requests) {
      const recent = times.filter((time) => time > now - WINDOW_MS)
      if (recent.length > 0) this.#requests.set(origin, recent)
      else this.#requests.delete(origin)
    }
    const origin = URL.canParse(url) ? new URL(url).origin : url
    const times = this.#requests.get(origin) ?? []
    if (times.length >= this.maxPerMinute) return false
    this.#requests.set(origin, [...times, now])
    return true
  }
}
