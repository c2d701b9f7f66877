/**
 * Decides which addresses skip the proxy. The comma-separated list is parsed once into rules, in
 * lower case and without a leading dot, and each address is then compared with them; one match is
 * enough. Without rules nothing skips the proxy.
 */
export interface NoProxyRule {
  /** In lower case; stands for every name below it too. */
  host: string
  port?: number
  /** Matches everything. */
  wildcard?: true
}

const DEFAULT_PORTS: Record<string, number> = { 'http:': 80, 'https:': 443 }

export function parseNoProxyRules(list: string | undefined): NoProxyRule[] {
  return splitCommaSeparated(list).map((entry) => parseRule(entry.toLowerCase()))
}

function splitCommaSeparated(text: string | undefined): string[] {
  return (text ?? '')
    .split(',')
    .map((entry) => entry.trim())
    .filter(Boolean)
}

export function shouldBypassProxy(url: string, rules: NoProxyRule[]): boolean {
  if (rules.length === 0) return false
  const { protocol, hostname, port: explicitPort } = new URL(url)
  const host = hostname.toLowerCase().replace(/^\[(.*)\]$/, '$1')
  const port = explicitPort ? Number(explicitPort) : DEFAULT_PORTS[protocol]
  return rules.some(
    (rule) =>
      rule.wildcard ||
      ((rule.port === undefined || rule.port === port) &&
        (host === rule.host || host.endsWith(`.${rule.host}`))),
  )
}

/** An IPv6 address stands in brackets when a port may follow it. What is no host and port matches nothing. */
function parseRule(entry: string): NoProxyRule {
  if (entry === '*') return { host: '*', wildcard: true }
  const name = entry.replace(/^\./, '')
  // '[::1]:3000' gives '::1' and '3000', 'intranet:443' gives 'intranet' and '443', and a plain
  // name matches neither pattern and leaves both undefined.
  const [, host, portText] = /^\[([^\]]*)\](?::(.*))?$/s.exec(name) ?? /^(.+):(.*)$/s.exec(name) ?? []
  if (host === undefined) return { host: name }
  if (portText === undefined) return { host }
  const port = parsePort(portText)
  return port === undefined ? { host: name } : { host, port }
}

function parsePort(text: string): number | undefined {
  const port = /^\d+$/.test(text) ? Number(text) : Infinity
  return port <= 65535 ? port : undefined
}
