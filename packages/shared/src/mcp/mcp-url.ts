/** Without slashes at the end of its path, which some servers take for another address. */
export function normalizeMcpUrl(url: string): string {
  const end = url.search(/[?#]/)
  const [path, rest] = end < 0 ? [url, ''] : [url.slice(0, end), url.slice(end)]
  return path.replace(/\/+$/, '') + rest
}
