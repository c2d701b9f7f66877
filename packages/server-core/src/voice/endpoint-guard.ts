/*
 * Checks a speech service's address before it is used. A literal IP is judged directly, a name by
 * the addresses it resolves to, and a failed lookup counts as a refusal.
 */
import { lookup } from 'node:dns/promises'
import { BlockList, isIP } from 'node:net'

/**
 * IPv4 and IPv6 rules share one list, so a single `check` covers both.
 */
const PRIVATE_NETWORKS = new BlockList()
for (const [address, prefix] of [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.168.0.0', 16],
] as const) {
  PRIVATE_NETWORKS.addSubnet(address, prefix, 'ipv4')
}
PRIVATE_NETWORKS.addAddress('::', 'ipv6')
PRIVATE_NETWORKS.addSubnet('fc00::', 7, 'ipv6')
PRIVATE_NETWORKS.addSubnet('fe80::', 10, 'ipv6')

export type LookupHost = (hostname: string) => Promise<{ address: string }[]>

/** Fails for an address in the user's own network. This machine itself may serve speech. */
export async function assertVoiceBaseUrlNetworkAllowed(
  baseUrl: string,
  model: string,
  lookupHost: LookupHost = (hostname) => lookup(hostname, { all: true }),
): Promise<void> {
  const host = withoutBrackets(new URL(baseUrl).hostname)
  // Loopback passes only when written out in the URL.
  if (isLoopbackHost(host)) return
  if (isIP(host)) {
    if (!isPrivateNetworkIp(host)) return
    throw new Error(`Voice model '${model}': baseUrl is a private-network address.`)
  }
  const records = await lookupHost(host).catch(() => {
    throw new Error(`Voice model '${model}': DNS lookup failed for ${host}. Cannot verify network safety.`)
  })
  // One forbidden address among several is enough. A name that resolves to loopback is refused
  // too, unlike `localhost` itself.
  if (records.some(({ address }) => isPrivateNetworkIp(address) || isLoopbackHost(address))) {
    throw new Error(`Voice model '${model}' resolved to a private-network address.`)
  }
}

export function isPrivateNetworkIp(host: string): boolean {
  const address = withoutBrackets(host)
  const family = isIP(address)
  // A host name gives false here, as it is no IP; names have to be resolved first.
  if (!family || isLoopbackHost(address)) return false
  // An IPv4 address in the newer form is checked as what it stands for.
  return PRIVATE_NETWORKS.check(address, family === 6 ? 'ipv6' : 'ipv4')
}

export function isLoopbackHost(host: string): boolean {
  return ['localhost', '127.0.0.1', '::1'].includes(withoutBrackets(host).toLowerCase())
}

const withoutBrackets = (host: string) => host.replace(/^\[|\]$/g, '')
