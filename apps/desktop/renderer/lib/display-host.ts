/** How an address is shown where there is little room. */
export function getHostname(address: string): string {
  if (!address || address === 'about:blank') return 'New Tab'
  if (!URL.canParse(address)) return address
  const { protocol, pathname, hostname } = new URL(address)
  if (protocol === 'file:') return decodeURIComponent(pathname.split('/').at(-1) ?? '') || 'Local File'
  return hostname.replace(/^www\./, '') || protocol.slice(0, -1)
}
