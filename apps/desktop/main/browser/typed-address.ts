import { toHalfWidth } from '@lumet/core/half-width'
import { BRAND } from '@lumet/shared/config/branding'
import { expandPath } from '@lumet/shared/utils/paths'
import { isAbsolute } from 'node:path'
import { pathToFileURL } from 'node:url'

const HOST =
  /^(localhost|\d{1,3}(\.\d{1,3}){3}|\[[\da-f:.]+\]|[\w-]+(\.[\w-]+)+|([\p{L}\p{N}-]+\.)+([a-z]{2,}|中国|公司|网络))(:\d+)?([/?#]|$)/iu
const LOCAL = /^(localhost|\d{1,3}(\.\d{1,3}){3}|\[)/i
const SCHEME = /^([a-z][a-z\d+.-]*):/i

const WHOLE = /^(https?|file):\/\//i

const isAddress = (text: string) => HOST.test(text) || WHOLE.test(text)

/** The address that was meant, or that of a search. Fails for one that no pane may show. */
export function toAddress(typed: string): string {
  const halfWidth = toHalfWidth(typed.trim())
  // The path of a true address may hold signs of full width.
  const text = !isAddress(typed.trim()) && isAddress(halfWidth) ? halfWidth : typed.trim()
  if (!text) throw new Error('Type an address or what to search for.')
  // The name of a file is nothing that a search engine should hear of.
  if (text.startsWith('~/') || (isAbsolute(text) && !text.startsWith('//'))) {
    return pathToFileURL(expandPath(text)).href
  }
  // Local servers seldom speak TLS.
  if (HOST.test(text)) return `${LOCAL.test(text) ? 'http' : 'https'}://${text}`
  const scheme = SCHEME.exec(text)?.[1]?.toLowerCase()
  if (!scheme || (/\s/.test(text) && !WHOLE.test(text))) return BRAND.searchUrl + encodeURIComponent(text)
  const isShown = ['http', 'https', 'file'].includes(scheme) || text.toLowerCase() === 'about:blank'
  if (!isShown || !URL.canParse(text)) throw new Error(`The browser does not open ${text}`)
  return text
}
