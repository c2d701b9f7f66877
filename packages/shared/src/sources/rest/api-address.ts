/** The address that a path of the API stands for, without `..`: whoever judges a path judges this one. */
export function resolveApiUrl(baseUrl: string, path: string, method?: string): URL {
  // The address of a list's next page is given whole.
  const isWhole = method === 'GET' && path.startsWith(baseUrl)
  // No API is asked for a part of a page: such a sign belongs to a name, as in `C#`, and would cut off the rest.
  const place = (isWhole ? path.slice(baseUrl.length) : path).replaceAll('#', '%23')
  return new URL(baseUrl.replace(/\/$/, '') + (place.startsWith('/') ? place : `/${place}`))
}

/** Many servers read `..%2F` as `../`. */
const HIDDEN_WAY_UP = /(\.|%2e){2}(%2f|%5c)|(%2f|%5c)(\.|%2e){2}/i

/** A `%` may also stand for itself, or belong to text of another character set: that stays as it is. */
export function decodeReadable(address: string): string {
  return address.replace(/%[0-7][\da-f]|(%[89a-f][\da-f])+/gi, (codes) => {
    try {
      return decodeURI(codes)
    } catch {
      return codes
    }
  })
}

/** As people and their rules name what is asked for, however the agent wrote it: by the path below the API's own. */
export function nameApiPath(baseUrl: string, path: string, method: string): string {
  try {
    const url = resolveApiUrl(baseUrl, path, method)
    if (HIDDEN_WAY_UP.test(url.pathname)) url.pathname = url.pathname.replace(/%2f|%5c/gi, '/')
    const top = new URL(baseUrl).href.replace(/\/$/, '')
    return decodeReadable(url.href.startsWith(`${top}/`) ? url.href.slice(top.length) : url.href)
  } catch {
    return path
  }
}
