let isLost = false

/** The focused control has gone, or works and is disabled meanwhile. The browser still knows where Tab goes on. */
export const isFocusLost = () => isLost

/** Gives the focus back to a control that has done its work, unless the user has gone elsewhere by then. */
export function followLostFocus(): void {
  let busy: HTMLElement | undefined
  const changes = new MutationObserver(() => {
    if (!busy?.matches(':disabled')) busy?.focus({ preventScroll: true })
  })
  const settle = () => {
    isLost = false
    changes.disconnect()
  }
  document.addEventListener('focusin', settle)
  document.addEventListener('pointerdown', settle, true)
  document.addEventListener('focusout', ({ target, relatedTarget }) => {
    if (relatedTarget || !(target instanceof HTMLElement)) return
    if (target.matches(':disabled')) {
      isLost = true
      busy = target
      changes.observe(document, { subtree: true, attributeFilter: ['disabled'] })
    }
    // What is taken out of the page says so while it is still there. After dialogs and menus, Tab would begin anew.
    const isOnPage = target.closest('[data-focus-zone]') !== null
    const focusNextRow = rememberRow(target)
    queueMicrotask(() => {
      if (!isOnPage || target.isConnected) return
      isLost = true
      afterArrival(focusNextRow)
    })
  })
}

/** Who deletes an entry of a list goes on with the one in its place. */
function rememberRow(control: HTMLElement): () => void {
  const row = control.closest('li')
  const list = row?.parentElement
  const place = row && list ? [...list.children].indexOf(row) : -1
  return () => {
    if (!list?.isConnected || row?.isConnected) return
    const next = list.children[Math.min(place, list.childElementCount - 1)]
    next?.querySelector<HTMLElement>(':is(a, button, input, [tabindex="0"]):not(:disabled)')?.focus()
  }
}

/** What takes the focus by itself does so at once. */
const ARRIVAL_MS = 200

/**
 * Something else has been opened: `takeFocus` is for when nothing has had the focus since. Gives how to call it off.
 */
export function afterArrival(takeFocus: () => void): () => void {
  const stop = () => {
    clearTimeout(timer)
    document.removeEventListener('focusin', stop)
  }
  const timer = setTimeout(() => {
    stop()
    if (document.activeElement === document.body) takeFocus()
  }, ARRIVAL_MS)
  // Whoever is at work there already may press a button that is disabled for a moment.
  document.addEventListener('focusin', stop)
  return stop
}
