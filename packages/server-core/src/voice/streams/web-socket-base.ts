/** Where the service's lines begin, beside the address of its requests. */
export function deriveWebSocketBase(baseUrl: string): string {
  const { protocol, host, pathname } = new URL(baseUrl)
  const path = pathname.replace(/\/+$/, '').replace(/(\/compatible-mode)?\/v1$/, '')
  return `${protocol === 'https:' ? 'wss' : 'ws'}://${host}${path}`
}
