// A proxy, a firewall or a captive portal answers in place of an API, with a page for people.

const DOCUMENT_HINTS = ['<html', '<!doctype html', '<head', '<body', '<title', '<h1']
const PROXY_HINTS =
  /cloudflare|cf-ray|captcha|security check|access denied|attention required|web application firewall|waf|proxy authentication required|sucuri|imperva|akamai/
const STATUS = /\b(400|401|403|407|408|409|429|500|502|503|504)\b/
const STATUS_TITLES =
  /bad request|unauthorized|forbidden|service unavailable|bad gateway|gateway timeout|proxy authentication required/

function looksLikeHtml(text: string): boolean {
  // Without a doctype or `<html` at least three hints are needed: `<head`, `<title` and `<h1`
  // together suffice, a lone `<body` does not.
  return /<!doctype html|<html/.test(text) || DOCUMENT_HINTS.filter((hint) => text.includes(hint)).length >= 3
}

/** Expects lower case. */
export function isLikelyProxyInterception(text: string): boolean {
  // The first phrase also occurs in what `describeProxyError` returns, so a message already
  // rewritten is still recognised once it is in lower case.
  if (/unexpected html error page|network proxy/.test(text)) return true
  // An HTML page alone is not enough: it must also hold a proxy hint, or both a status such as 502
  // and a title such as "bad gateway".
  return looksLikeHtml(text) && (PROXY_HINTS.test(text) || (STATUS.test(text) && STATUS_TITLES.test(text)))
}

/** Nobody wants to read the page itself. */
export function describeProxyError(message: string, fullText: string): string {
  if (!looksLikeHtml(message.toLowerCase())) return message
  // The first listed code in the text wins. Without one the brackets below hold less, or are left
  // out.
  const status = STATUS.exec(fullText)?.[1]
  const details = [
    ...(status ? [`HTTP ${status}`] : []),
    ...(/cloudflare/i.test(fullText) ? ['Cloudflare'] : []),
  ]
  const page = `Received an unexpected HTML error page${details.length > 0 ? ` (${details.join(', ')})` : ''}`
  return `${page} instead of a JSON API response. This is usually caused by a proxy, firewall, or captive portal intercepting the request. Check your proxy settings in Settings > Network.`
}
