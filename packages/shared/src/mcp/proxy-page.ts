/**
 * Tells an HTML page sent by something in between from a real answer, and words a short message
 * for it. `isProxyPage` searches a lower-case copy, so the hints and titles here must be lower
 * case; `describeProxyPage` works on the page by itself.
 */
const DOCUMENT_HINTS = ['<html', '<!doctype html', '<head', '<body', '<title', '<h1']
const PROXY_HINTS = [
  'cloudflare',
  'cf-ray',
  'captcha',
  'security check',
  'access denied',
  'attention required',
  'web application firewall',
  'waf',
  'proxy authentication required',
  'sucuri',
  'imperva',
  'akamai',
]
const ERROR_TITLES = [
  'bad request',
  'unauthorized',
  'forbidden',
  'service unavailable',
  'bad gateway',
  'gateway timeout',
  'proxy authentication required',
]
/**
 * The word boundaries keep 1500 from counting as 500.
 */
const STATUS = /\b(400|401|403|407|408|409|429|500|502|503|504)\b/

function looksLikeHtml(text: string): boolean {
  if (text.includes('<!doctype html') || text.includes('<html')) return true
  // Without a doctype or `<html`, three of the other four hints must occur, such as `<head`,
  // `<title` and `<body`.
  return DOCUMENT_HINTS.filter((hint) => text.includes(hint)).length >= 3
}

/** Whether something between the app and the service answered with a page of its own. */
export function isProxyPage(answer: string): boolean {
  const text = answer.toLowerCase()
  if (!looksLikeHtml(text)) return false
  // A number alone could be part of any page, so a title must occur too.
  const isErrorPage = STATUS.test(text) && ERROR_TITLES.some((title) => text.includes(title))
  return isErrorPage || PROXY_HINTS.some((hint) => text.includes(hint))
}

/** One sentence in place of the page. */
export function describeProxyPage(page: string): string {
  const status = STATUS.exec(page)?.[0]
  // A page with 502 that names Cloudflare gives ` (HTTP 502, Cloudflare)`; with neither, the
  // brackets go as well.
  const details = [status && `HTTP ${status}`, /cloudflare/i.test(page) && 'Cloudflare'].filter(Boolean)
  const shown = details.length > 0 ? ` (${details.join(', ')})` : ''
  return `Received an unexpected HTML error page${shown} instead of a JSON API response. This is usually caused by a proxy, firewall, or captive portal intercepting the request. Check your proxy settings in Settings > Network.`
}
