// They run in every document of a pane, in a world that its own scripts can't reach.

/**
 * What the scripts below tell their news to, in their own world alone: the address of a link, or nothing for a title that
 * has changed.
 */
export const NEWS_BINDING = '__paneNews'

/** Told how the mouse pointer looks over what it has come to. */
export const POINTER_BINDING = '__panePointer'

export const TELL_POINTER = `addEventListener('mouseover', (event) => {
  const { cursor } = getComputedStyle(event.composedPath()[0])
  // Pictures of the page's own stand before the name.
  globalThis.${POINTER_BINDING}?.(cursor.split(',').at(-1).trim())
}, true)`

/** Told when the page itself has copied something, as its buttons do. */
export const COPY_BINDING = '__paneCopy'

export const TELL_COPIES = `addEventListener('pane-copy', () => {
  // Only what a click or a key led to is the user's.
  if (navigator.userActivation.isActive) globalThis.${COPY_BINDING}?.('')
}, true)`

/** In the page's own world, which alone knows of it. */
export const PASS_ON_COPIES = `{
  const tell = () => dispatchEvent(new Event('pane-copy'))
  const follow = (owner, name, onCall) => {
    owner[name] = new Proxy(owner[name], {
      apply(copy, self, values) {
        const result = Reflect.apply(copy, self, values)
        onCall(result, values)
        return result
      }
    })
  }
  follow(Document.prototype, 'execCommand', (isDone, [command]) => isDone && /^(copy|cut)$/i.test(command) && tell())
  // Other machines' pages have it with HTTPS only.
  if (globalThis.Clipboard) for (const name of ['write', 'writeText']) {
    follow(Clipboard.prototype, name, (copied) => copied.then(tell, () => {}))
  }
}`

/** A link to another program, once followed, makes the browser ask, and then the page takes no more clicks. */
export const KEEP_INSIDE = `{
  const tell = globalThis.${NEWS_BINDING}
  navigation.addEventListener('navigate', (event) => {
    const { url } = event.destination
    if (!event.cancelable || /^(https?|about|blob|data|file|javascript):/i.test(url)) return
    event.preventDefault()
    if (event.userInitiated) tell?.(url)
  })
}`

/** With these keys or the middle button the browser opens a link in a page that nobody sees. */
export const OPEN_LINKS_HERE = `for (const type of ['click', 'auxclick']) addEventListener(type, (event) => {
  const { button, ctrlKey, metaKey, shiftKey, defaultPrevented } = event
  if (defaultPrevented || button === 2 || !(button === 1 || ctrlKey || metaKey || shiftKey)) return
  const link = event.composedPath().find((node) => node.localName === 'a' && node.href)
  if (!link) return
  event.preventDefault()
  location.href = link.href
})`

/** Elsewhere the browser's own window does so, and the page never gets the key. */
export const LEAVE_FULL_SCREEN = `addEventListener('keydown', (event) => {
  if (event.key !== 'Escape' || !document.fullscreenElement) return
  event.stopImmediatePropagation()
  document.exitFullscreen()
}, true)`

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

/** Lists are drawn into the page, where pictures show them. A caret that blinks would be a new picture each time. */
export const DRAW_FOR_PICTURES = `document.addEventListener('DOMContentLoaded', () => {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(\`
    select, ::picker(select) { appearance: base-select }
    input:is([type=month], [type=week], [type=time])::-webkit-calendar-picker-indicator { display: none !important }
    select[style*="base-select"]::picker-icon { display: none }
    * { caret-animation: manual }
  \`)
  document.adoptedStyleSheets.unshift(sheet)
})`

/** Gives false when the page has dealt with the pasted text itself. A frame of another site is not asked. */
export const OFFER_PASTE = `function (text) {
  let target = document.activeElement ?? document.body
  for (let inner; (inner = target.shadowRoot?.activeElement ?? target.contentDocument?.activeElement); ) target = inner
  if (target.localName === 'iframe') return true
  const { DataTransfer, ClipboardEvent } = target.ownerDocument.defaultView
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', text)
  const how = { clipboardData, bubbles: true, cancelable: true, composed: true }
  return target.dispatchEvent(new ClipboardEvent('paste', how))
}`
