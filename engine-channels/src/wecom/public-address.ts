/*
 * Decides whether an IP address is public by looking it up in lists of closed subnets. An IPv6
 * address is first spread into its eight groups, to see whether it carries an IPv4 address; if so,
 * that one is judged instead, by the IPv4 list.
 */
import { BlockList, isIP } from 'node:net'

function listSubnets(family: 'ipv4' | 'ipv6', subnets: string[]): BlockList {
  const list = new BlockList()
  for (const subnet of subnets) {
    const [address, prefix] = subnet.split('/')
    list.addSubnet(address!, Number(prefix), family)
  }
  return list
}

const NOT_PUBLIC_IPV4 = listSubnets('ipv4', [
  '0.0.0.0/8',
  '10.0.0.0/8',
  '100.64.0.0/10',
  '127.0.0.0/8',
  '169.254.0.0/16',
  '172.16.0.0/12',
  '192.0.0.0/24',
  '192.0.2.0/24',
  '192.88.99.0/24',
  '192.168.0.0/16',
  '198.18.0.0/15',
  '198.51.100.0/24',
  '203.0.113.0/24',
  '224.0.0.0/3',
])

const NOT_PUBLIC_IPV6 = listSubnets('ipv6', [
  '::/80',
  '100::/64',
  '2001:2::/32',
  '2001:10::/28',
  '2001:30::/28',
  '2001:db8::/32',
  'fc00::/7',
  'fe80::/10',
  'ff00::/8',
])

/** Whether the address lies in the internet, and not on this machine or in the networks around it. */
export function isPublicIpAddress(text: string): boolean {
  const address = text.toLowerCase().replace(/^\[|\]$/g, '')
  const family = isIP(address)
  if (family === 4) return !NOT_PUBLIC_IPV4.check(address)
  // Text that is no address at all counts as not public.
  if (family !== 6) return false
  const embedded = parseEmbeddedIpv4(expandIpv6Groups(address))
  return embedded ? !NOT_PUBLIC_IPV4.check(embedded) : !NOT_PUBLIC_IPV6.check(address, 'ipv6')
}

/** The eight numbers of an address that is known to be one. */
function expandIpv6Groups(address: string): number[] {
  const plain = address.replace(/(\d+)\.(\d+)\.(\d+)\.(\d+)$/, (_, ...bytes: string[]) => {
    const [a, b, c, d] = bytes.map(Number) as [number, number, number, number]
    return `${((a << 8) | b).toString(16)}:${((c << 8) | d).toString(16)}`
  })
  const [start, end] = plain
    .split('::')
    .map((side) => (side === '' ? [] : side.split(':').map((group) => parseInt(group, 16)))) as [
    number[],
    number[]?,
  ]
  // Zeros fill the gap up to eight: "2002:102:304::" has three groups and gets five. Without "::"
  // the start is already complete.
  return end ? [...start, ...Array<number>(8 - start.length - end.length).fill(0), ...end] : start
}

/** An IPv4 address that is reached by way of this one. */
function parseEmbeddedIpv4(groups: number[]): string | undefined {
  const [g0, g1, g2, g3, g4, g5, g6, g7] = groups as [
    number,
    number,
    number,
    number,
    number,
    number,
    number,
    number,
  ]
  const ipv4 = (high: number, low: number) => [high >> 8, high & 0xff, low >> 8, low & 0xff].join('.')
  // With four leading zero groups, three forms count: ::a00:1, ::ffff:a00:1 and ::ffff:0:a00:1 all
  // lead to 10.0.0.1.
  const isMapped = (g4 === 0 && (g5 === 0 || g5 === 0xffff)) || (g4 === 0xffff && g5 === 0)
  if (g0 === 0 && g1 === 0 && g2 === 0 && g3 === 0 && isMapped) return ipv4(g6, g7)
  // 6to4 holds it right after the prefix: in 2002:a00:1:: the groups a00 and 1 give 10.0.0.1.
  if (g0 === 0x2002) return ipv4(g1, g2)
  // Teredo keeps it inverted.
  if (g0 === 0x2001 && g1 === 0) return ipv4(g6 ^ 0xffff, g7 ^ 0xffff)
  if (g0 === 0x64 && g1 === 0xff9b) return ipv4(g6, g7)
  return undefined
}
