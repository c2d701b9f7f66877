/** Node's own `fetch` ignores the proxy variables; this one follows them. */
export const fetchUrl: typeof globalThis.fetch = async (url, init) => {
  // Its library loads with the first request: the engine answers sooner without it.
  const { proxiedFetch } = await import('./proxied-fetch')
  return proxiedFetch(url, init)
}

/** Node asks nobody which authorities the system trusts, such as a company's own. */
const IS_UNKNOWN_AUTHORITY = /SELF_SIGNED|UNABLE_TO_(VERIFY|GET_ISSUER)/
const OWN_AUTHORITY =
  "If the certificate is your company's own, start the app with its authority's file in NODE_EXTRA_CA_CERTS."

const REFUSED_LOGIN =
  "the proxy does not take its user name and password. Enter them anew in the app's settings, or in HTTPS_PROXY where that names the proxy"

/** A failed fetch says only "fetch failed"; what went wrong stands in its causes. */
export function describeFetchError(error: unknown): string {
  let innermost = error
  while (innermost instanceof Error && innermost.cause instanceof Error) innermost = innermost.cause
  if (!(innermost instanceof Error)) return String(innermost)
  const code = (innermost as NodeJS.ErrnoException).code
  const text = innermost.message || code || innermost.name
  if (text.startsWith('Proxy response (407)')) return REFUSED_LOGIN
  return IS_UNKNOWN_AUTHORITY.test(code ?? '') ? `${text}. ${OWN_AUTHORITY}` : text
}
