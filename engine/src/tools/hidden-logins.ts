import { PROXY_VARIABLES } from '@lumet/shared/config/proxy-variables'

// Many reach a repository by a token in its address, which git keeps in its settings, and a proxy by a login in its own.
// Commands need both, and the model reads neither.

const HIDDEN = '***@'

export const isGitConfig = (path: string): boolean => /\.git([\\/](.+[\\/])?)?config$/.test(path)

/** Git shows them with its remotes and settings. */
const showsGitLogins = (command: string) => /\bgit\b.*\b(remote|config)\b/s.test(command)

const hideGitLogins = (text: string) => text.replace(/\b(https?):\/\/[^\s/@]+@/g, `$1://${HIDDEN}`)

/** `env` shows them as they stand in the proxy's address, `curl -v` as they are sent. */
function listProxyLogins(address = ''): string[] {
  const login = /^\w+:\/\/(.*:.+)@/.exec(address)?.[1]
  const url = login && URL.parse(address)
  if (!url) return []
  try {
    const sent = `${decodeURIComponent(url.username)}:${decodeURIComponent(url.password)}`
    return [`${login}@`, Buffer.from(sent).toString('base64')]
  } catch {
    return [`${login}@`]
  }
}

const hideProxyLogins = (text: string) =>
  PROXY_VARIABLES.flatMap((name) => listProxyLogins(process.env[name])).reduce(
    (shown, login) => shown.replaceAll(login, login.endsWith('@') ? HIDDEN : '***'),
    text,
  )

/** What a command printed, as the model reads it. */
export function hideLoginsInOutput(output: string, command: string): string {
  const shown = hideProxyLogins(output)
  return showsGitLogins(command) ? hideGitLogins(shown) : shown
}

/** What stands in a file, as the reading tools show it. */
export const hideLoginsInFile = (text: string, path: string): string =>
  isGitConfig(path) ? hideGitLogins(text) : text

/** Whether a command has an address as it was shown. Run so, it would put the mark in place of the only login. */
export const hasHiddenLogin = (command: string): boolean => /:\/\/\*\*\*@\w/.test(command)

/** Whether a file would get the mark in place of a login. */
export function losesLogin(path: string, text: string, readBefore: () => string | null): boolean {
  const before = text.includes(HIDDEN) && readBefore()
  // A command may have shown it, too.
  if (!before || hideProxyLogins(hideLoginsInFile(before, path)) === before) return false
  return text.split(HIDDEN).length > before.split(HIDDEN).length
}
