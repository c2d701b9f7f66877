/** Answers for a file that a page or one of its frames leads to. */
export type AllowFile = (url: string) => Promise<boolean>

const WEB = /^(https?|about|blob|data):/i

/**
 * Whether a document of a pane may come from there. All else would show the browser's own pages, or ask the user a
 * question that nobody sees.
 */
export async function mayOpen(url: string, allowFile: AllowFile): Promise<boolean> {
  return WEB.test(url) || (/^file:/i.test(url) && (await allowFile(url)))
}

/**
 * What the scripts below tell their news to, in their own world alone: the address of a link, or nothing for a title that
 * has changed.
 */
export const NEWS_BINDING = '__paneNews'

/**
 * Runs in every document, in a world that its own scripts can't reach. A link to another program, once followed, makes
 * the browser ask, and then the page takes no more clicks.
 */
export const KEEP_INSIDE = `{
  const tell = globalThis.${NEWS_BINDING}
  navigation.addEventListener('navigate', (event) => {
    const { url } = event.destination
    if (!event.cancelable || /^(https?|about|blob|data|file|javascript):/i.test(url)) return
    event.preventDefault()
    if (event.userInitiated) tell?.(url)
  })
}`

/** The browser itself says nothing of a title that a script changes. */
export const WATCH_TITLE = `if (window === top) document.addEventListener('DOMContentLoaded', () => {
  const tell = globalThis.${NEWS_BINDING}
  let last = document.title
  new MutationObserver(() => {
    if (document.title === last) return
    last = document.title
    tell?.('')
  }).observe(document.head, { childList: true, characterData: true, subtree: true })
})`

/** The browser draws the lists of such fields in windows of its own, which no picture shows. */
export const DRAW_LISTS_INSIDE = `document.addEventListener('DOMContentLoaded', () => {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync('select, ::picker(select) { appearance: base-select }')
  document.adoptedStyleSheets.unshift(sheet)
})`
