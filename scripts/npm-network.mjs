// Whether npm can reach its registry: by itself it says only after minutes that it can't. On Node's built-ins alone.
import http from 'node:http'
import https from 'node:https'
import { isIP } from 'node:net'
import tls from 'node:tls'

const ANSWER_MS = 10_000

/** Many companies look into encrypted connections, with certificates of their own. */
const IS_UNKNOWN_AUTHORITY = /SELF_SIGNED|UNABLE_TO_(VERIFY|GET_ISSUER)/
const OWN_AUTHORITY =
  "; if the certificate is your company's own, name its authority's file in NODE_EXTRA_CA_CERTS"

/** Why npm gets no packages; nothing when its registry answers. A proxy is named without its password. */
export async function findNetworkProblem(env = process.env) {
  const { npm_config_registry: given = '' } = env
  const registry = new URL(URL.canParse(given) ? given : 'https://registry.npmjs.org/')
  const proxy = findProxy(registry, env)
  try {
    if (proxy) await askProxy(proxy, registry)
    else await fetch(registry, { method: 'HEAD', signal: AbortSignal.timeout(ANSWER_MS) })
    return undefined
  } catch (error) {
    const isLate = ['AbortError', 'TimeoutError'].includes(error.name)
    const reason = isLate ? 'no answer' : (error.cause?.code ?? error.code ?? error.message)
    const isUnknown = IS_UNKNOWN_AUTHORITY.test(reason)
    // Then npm knows better.
    if (isUnknown && (env.npm_config_cafile || env.npm_config_strict_ssl !== undefined)) return undefined
    const silent = proxy ? `the proxy ${proxy.protocol}//${proxy.host}` : registry.host
    return `${silent} gives no way to the packages (${reason})${isUnknown ? OWN_AUTHORITY : ''}`
  }
}

/** As npm chooses it; its own settings reach the scripts that it starts as variables. */
function findProxy({ hostname }, env) {
  const exempt = env.npm_config_noproxy || env.NO_PROXY || env.no_proxy || ''
  const isExempt = exempt
    .split(',')
    .some((name) => name && `.${hostname}`.endsWith(`.${name.trim().replace(/^\./, '')}`))
  const names = [
    'npm_config_https_proxy',
    'npm_config_proxy',
    'HTTPS_PROXY',
    'https_proxy',
    'HTTP_PROXY',
    'http_proxy',
  ]
  const address = names.map((name) => env[name]).find(Boolean)
  return !isExempt && address && URL.canParse(address) ? new URL(address) : undefined
}

function askProxy({ protocol, hostname, port, username, password }, registry) {
  const login = `${decodeURIComponent(username)}:${decodeURIComponent(password)}`
  const request = (protocol === 'https:' ? https : http).request({
    host: hostname,
    port: port || undefined,
    method: 'CONNECT',
    path: `${registry.hostname}:${registry.port || (registry.protocol === 'https:' ? 443 : 80)}`,
    headers: username ? { 'proxy-authorization': `Basic ${Buffer.from(login).toString('base64')}` } : {},
    signal: AbortSignal.timeout(ANSWER_MS),
  })
  return new Promise((resolve, reject) => {
    request.on('error', reject)
    request.on('connect', ({ statusCode }, socket) => {
      const end = (error) => {
        socket.destroy()
        if (error) reject(error)
        else resolve()
      }
      if (statusCode !== 200) end(new Error(`it answers ${statusCode}`))
      else if (registry.protocol !== 'https:') end()
      else {
        const { hostname: host } = registry
        const line = tls.connect({ socket, host, servername: isIP(host) ? '' : host }, () => end())
        line.setTimeout(ANSWER_MS, () => end(new Error('no answer')))
        line.on('error', end)
      }
    })
    request.end()
  })
}
