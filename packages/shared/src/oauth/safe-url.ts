import { lookup } from 'node:dns/promises'
import { BlockList, isIP } from 'node:net'

export type UrlSafety = { safe: true } | { safe: false; reason: string }

function listRanges(family: 'ipv4' | 'ipv6', ranges: [address: string, prefix: number][]): BlockList {
  const list = new BlockList()
  for (const [address, prefix] of ranges) list.addSubnet(address, prefix, family)
  return list
}

const PRIVATE_IPV4 = listRanges('ipv4', [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.168.0.0', 16],
])

/** Unspecified and loopback, IPv4 addresses in the newer form, private ones, and those of one network. */
const PRIVATE_IPV6 = listRanges('ipv6', [
  ['::', 127],
  ['::ffff:0:0', 96],
  ['fc00::', 7],
  ['fe80::', 10],
])

/** Whether an address that a server handed out may be fetched: it must not lead into the user's own network. */
export function isUrlSafeToFetch(text: string): UrlSafety {
  if (!URL.canParse(text)) return { safe: false, reason: 'Invalid URL' }
  const { protocol, hostname } = new URL(text)
  if (protocol !== 'https:') return { safe: false, reason: 'URL must use HTTPS' }
  if (['localhost', '127.0.0.1', '[::1]'].includes(hostname)) {
    return { safe: false, reason: 'Localhost not allowed' }
  }
  const address = hostname.replace(/^\[|\]$/g, '')
  return isPrivateIp(address) ? { safe: false, reason: 'Private IP range not allowed' } : { safe: true }
}

function isPrivateIp(address: string): boolean {
  const family = isIP(address)
  return family === 6 ? PRIVATE_IPV6.check(address, 'ipv6') : family === 4 && PRIVATE_IPV4.check(address)
}

/** Whether the address says by itself that it lies in the user's own network. */
export function hasLocalAddress(url: string): boolean {
  return !isUrlSafeToFetch(url.replace(/^http:/i, 'https:')).safe
}

/** Whether it lies there by its address, or by all that its name stands for. */
export async function isInLocalNetwork(url: string): Promise<boolean> {
  if (hasLocalAddress(url)) return true
  const found = await lookup(new URL(url).hostname, { all: true }).catch(() => [])
  return found.length > 0 && found.every(({ address }) => isPrivateIp(address))
}

/** Whether the app may go where a server sends it: one in the user's own network may send it elsewhere in there. */
export async function checkLead(from: string, to: string): Promise<UrlSafety> {
  const check = isUrlSafeToFetch(to)
  return check.safe || ((await isInLocalNetwork(from)) && (await isInLocalNetwork(to)))
    ? { safe: true }
    : check
}
