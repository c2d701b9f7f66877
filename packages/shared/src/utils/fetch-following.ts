const MAX_REDIRECTS = 10

export type Send = (url: string, init: RequestInit) => Promise<Response>

/**
 * Follows redirects itself: the HTTP client would take a key in a header of its own along to another server. What comes
 * back in the end may still be a redirect, if there were too many.
 */
export async function fetchFollowing(
  start: string | URL,
  init: RequestInit,
  mayTakeAlong: (headerName: string) => boolean,
  send: Send = fetch,
): Promise<Response> {
  let url = new URL(start)
  let { method = 'GET', body } = init
  const headers = new Headers(init.headers)
  for (let redirects = 0; ; redirects++) {
    const response = await send(url.href, { ...init, method, headers, body, redirect: 'manual' })
    const location = response.headers.get('location')
    const isRedirect = location !== null && [301, 302, 303, 307, 308].includes(response.status)
    if (!isRedirect || redirects === MAX_REDIRECTS) return response
    await response.body?.cancel()
    const target = new URL(location, url)
    if (target.origin !== url.origin) {
      for (const name of [...headers.keys()]) if (!mayTakeAlong(name)) headers.delete(name)
    }
    if (response.status === 303 || (response.status < 303 && method === 'POST')) {
      method = 'GET'
      body = undefined
      headers.delete('content-type')
    }
    url = target
  }
}
