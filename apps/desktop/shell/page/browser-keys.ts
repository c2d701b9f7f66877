import { isMac } from '../../renderer/lib/platform'

/** Keys by which the browser would open a window, a page or a dialog of its own. */
const BROWSER_KEYS = new Set(['n', 't', 'h', 'j', 's', 'o', 'u', 'd', 'p'])

export function isTextField(target: EventTarget | null): boolean {
  return target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea'))
}

/**
 * Keeps the browser's shortcuts from the user, in a window's page and in each frame inside it. While a dialog of ours
 * asks something, it also keeps the page's own from acting on what lies below.
 */
export function guardBrowserKeys(onCloseKey: () => void, isAsking: () => boolean): void {
  const isCommand = (event: KeyboardEvent) => (isMac ? event.metaKey : event.ctrlKey)
  const keepFromBrowser = (event: KeyboardEvent) => {
    // It would mark the whole window. In a dialog of ours, the fields can't be seen from here.
    const isApart = window !== window.top || isAsking() || isTextField(event.target)
    const marksAll = event.key.toLowerCase() === 'a' && !isApart
    if (isCommand(event) && marksAll) event.preventDefault()
    const opensDevTools = event.shiftKey && event.key.toLowerCase() === 'j'
    if (isCommand(event) && !opensDevTools && BROWSER_KEYS.has(event.key.toLowerCase()))
      event.preventDefault()
  }
  const takeFirst = (event: KeyboardEvent) => {
    const isCloseKey = event.isTrusted && isCommand(event) && event.key.toLowerCase() === 'w'
    if (isCloseKey) event.preventDefault()
    if (isAsking()) {
      keepFromBrowser(event)
      event.stopImmediatePropagation()
      return
    }
    // Of a web page that is shown beside the app's own things.
    const hasOwnKeys = event.target instanceof Element && event.target.matches('[data-own-keys=all]')
    if (isCloseKey && !hasOwnKeys) onCloseKey()
  }
  addEventListener('keydown', takeFirst, true)
  // After the page's own handlers, some of which skip an event that is already prevented.
  addEventListener('keydown', keepFromBrowser)
}
