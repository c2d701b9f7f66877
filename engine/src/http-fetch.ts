/** Node's own `fetch` ignores the proxy variables; this one follows them. */
export const fetchUrl: typeof globalThis.fetch = async (url, init) => {
  // Its library loads with the first request: the engine answers sooner without it.
  const { proxiedFetch } = await import('./proxied-fetch')
  return proxiedFetch(url, init)
}

/** A failed fetch says only "fetch failed"; what went wrong stands in its causes. */
export function describeFetchError(error: unknown): string {
  let innermost = error
  while (innermost instanceof Error && innermost.cause instanceof Error) innermost = innermost.cause
  if (!(innermost instanceof Error)) return String(innermost)
  const code = (innermost as NodeJS.ErrnoException).code
  return innermost.message || code || innermost.name
}
