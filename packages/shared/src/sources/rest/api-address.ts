/** The address that a path of the API stands for, without `..`: whoever judges a path judges this one. */
export function resolveApiUrl(baseUrl: string, path: string, method?: string): URL {
  // The address of a list's next page is given whole.
  const isWhole = method === 'GET' && path.startsWith(baseUrl)
  // No API is asked for a part of a page: such a sign belongs to a name, as in `C#`, and would cut off the rest.
  const place = (isWhole ? path.slice(baseUrl.length) : path).replaceAll('#', '%23')
  return new URL(baseUrl.replace(/\/$/, '') + (place.startsWith('/') ? place : `/${place}`))
}

/** As people and their rules name what is asked for, however the agent wrote it: by the path below the API's own. */
export function nameApiPath(baseUrl: string, path: string, method: string): string {
  try {
    const { href } = resolveApiUrl(baseUrl, path, method)
    const top = new URL(baseUrl).href.replace(/\/$/, '')
    return decodeURI(href.startsWith(`${top}/`) ? href.slice(top.length) : href)
  } catch {
    return path
  }
}
