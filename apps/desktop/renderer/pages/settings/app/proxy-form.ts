import { toPlainAddress } from '@lumet/core/half-width'
import type { NetworkProxySettings } from '@lumet/shared/config/config-types'

/** An empty text stands for "not set". */
export interface ProxyFormState {
  enabled: boolean
  httpProxy: string
  httpsProxy: string
  noProxy: string
}

export function toProxyFormState(settings?: NetworkProxySettings | null): ProxyFormState {
  const { enabled = false, httpProxy = '', httpsProxy = '', noProxy = '' } = settings ?? {}
  return { enabled, httpProxy, httpsProxy, noProxy }
}

/** A login may be typed as it is. What no address may hold, not every program would understand there. */
const toProxyAddress = (typed: string): string =>
  toPlainAddress(typed).replace(/(?<=^\w+:\/\/).*(?=@)/, (login) =>
    login.replace(/%(?![\da-f]{2})|[^\w.~!$&'()*+,;=:@%-]/giu, encodeURIComponent),
  )

export function toNetworkProxySettings(form: ProxyFormState): NetworkProxySettings {
  return {
    enabled: form.enabled,
    httpProxy: toProxyAddress(form.httpProxy) || undefined,
    httpsProxy: toProxyAddress(form.httpsProxy) || undefined,
    noProxy: form.noProxy.trim() || undefined,
  }
}

/** Those that the app's own requests can go through. */
const SCHEMES = ['http:', 'https:', 'socks5:']

/** The key of what is wrong with it, if anything is. */
export function validateProxyUrl(text: string): 'proxyErrorFormat' | 'proxyErrorProtocol' | undefined {
  if (!text.trim()) return undefined
  const url = URL.parse(toProxyAddress(text))
  if (!url) return 'proxyErrorFormat'
  if (!SCHEMES.includes(url.protocol)) return 'proxyErrorProtocol'
  return url.hostname ? undefined : 'proxyErrorFormat'
}
