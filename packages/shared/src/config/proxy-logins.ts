import { isProtected, protectText, revealText } from '../credentials/protected-text'
import { isText } from '../utils/field-checks'
import type { NetworkProxySettings } from './config-types'

/**
 * As `config.json` has them: each login protected, beside its address. So earlier versions and other machines still know
 * the proxy, though not its login.
 */
type StoredProxySettings = NetworkProxySettings & { httpProxyLogin?: string; httpsProxyLogin?: string }

const FIELDS = [
  ['httpProxy', 'httpProxyLogin'],
  ['httpsProxy', 'httpsProxyLogin'],
] as const

export function hideProxyLogins(settings: NetworkProxySettings): StoredProxySettings {
  const stored: StoredProxySettings = { ...settings }
  for (const [addressField, loginField] of FIELDS) {
    const address = settings[addressField]
    const [, scheme = '', login, host] = (isText(address) && /^(\w+:\/\/)?(.*)@(.*)$/.exec(address)) || []
    if (!login) continue
    stored[addressField] = scheme + host
    stored[loginField] = protectText(login)
  }
  return stored
}

/** A login that only another machine can read stays where it is, so that writing it back loses nothing. */
export function revealProxyLogins(stored: StoredProxySettings): NetworkProxySettings {
  const settings = { ...stored }
  for (const [addressField, loginField] of FIELDS) {
    const [address, hidden] = [stored[addressField], stored[loginField]]
    if (!isText(address) || !isText(hidden)) continue
    const login = revealText(hidden)
    if (isProtected(login)) continue
    delete settings[loginField]
    // Whoever mends the file by hand may have written another one there.
    if (!address.includes('@'))
      settings[addressField] = address.replace(/^(\w+:\/\/)?/, (scheme) => `${scheme}${login}@`)
  }
  return settings
}

/** Those that only another machine can read, as far as their addresses are the same in the next settings. */
export function findForeignLogins(
  stored: StoredProxySettings | undefined,
  next: Omit<NetworkProxySettings, 'enabled'>,
): Partial<StoredProxySettings> {
  const kept = FIELDS.filter(([address, login]) => stored?.[login] && stored[address] === next[address])
  return Object.fromEntries(kept.map(([, login]) => [login, stored?.[login]]))
}
