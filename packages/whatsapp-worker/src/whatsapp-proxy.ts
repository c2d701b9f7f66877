import { HttpsProxyAgent } from 'hpagent'
import { getProxyForUrl } from 'proxy-from-env'

const HOST = 'web.whatsapp.com'

/** The way to WhatsApp through the proxy that the environment names; nothing when it is reached directly. */
export function findProxyAgent(): HttpsProxyAgent | undefined {
  // As in the app, one proxy serves both protocols when the other is not set.
  const proxy = getProxyForUrl(`https://${HOST}`) || getProxyForUrl(`http://${HOST}`)
  return proxy ? new HttpsProxyAgent({ proxy }) : undefined
}
