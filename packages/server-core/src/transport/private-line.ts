const LOOPBACK_HOSTS = ['localhost', '127.0.0.1', '[::1]']

/** Whether nobody between the two ends can read what passes. Fails on what is no address. */
export function isPrivateLine(url: string): boolean {
  const { protocol, hostname } = new URL(url)
  return protocol === 'wss:' || LOOPBACK_HOSTS.includes(hostname)
}
