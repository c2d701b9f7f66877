import { networkInterfaces } from 'node:os'

/** Where clients reach a server that listens at `host`, which may stand for all addresses of this machine. */
export function describeAddress(host: string, port: number, isEncrypted: boolean): string {
  const isEverywhere = ['0.0.0.0', '::'].includes(host)
  const shown = isEverywhere ? (findOwnAddress() ?? '127.0.0.1') : host
  return `${isEncrypted ? 'wss' : 'ws'}://${shown.includes(':') ? `[${shown}]` : shown}:${port}`
}

function findOwnAddress(): string | undefined {
  const addresses = Object.values(networkInterfaces()).flatMap((list) => list ?? [])
  return addresses.find(({ family, internal }) => family === 'IPv4' && !internal)?.address
}
