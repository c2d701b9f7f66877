import { PROXY_VARIABLES } from '@lumet/shared/config/proxy-variables'

const HIDDEN = '***@'

/** `env` shows them as they stand in the proxy's address, `curl -v` as they are sent. */
function listShownLogins(address = ''): string[] {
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

/** Commands need the login to reach anything, and print it when somebody looks for a fault of the network. */
export const hideProxyLogins = (text: string, env = process.env): string =>
  PROXY_VARIABLES.flatMap((name) => listShownLogins(env[name])).reduce(
    (shown, login) => shown.replaceAll(login, login.endsWith('@') ? HIDDEN : '***'),
    text,
  )

/** Whether a file would get the mark in place of the login: commands had shown it so. */
export function losesProxyLogin(text: string, readBefore: () => string | null): boolean {
  const before = text.includes(HIDDEN) && readBefore()
  if (!before || hideProxyLogins(before) === before) return false
  return text.split(HIDDEN).length > before.split(HIDDEN).length
}
