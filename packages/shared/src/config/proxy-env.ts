import { loadStoredConfig } from './global-config'

/** The network proxy settings as environment variables for child processes. */
export function getProxyEnvVars(): Record<string, string> {
  const proxy = loadStoredConfig()?.networkProxy
  if (proxy?.enabled !== true) return {}
  const values = { HTTP_PROXY: proxy.httpProxy, HTTPS_PROXY: proxy.httpsProxy, NO_PROXY: proxy.noProxy }
  const env: Record<string, string> = {}
  for (const [name, value] of Object.entries(values)) {
    if (value) env[name] = env[name.toLowerCase()] = value
  }
  return env
}
