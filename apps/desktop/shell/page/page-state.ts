import type { PageReceiver, PageSignal } from './page-protocol'

/** With a window that was minimised. */
const FOCUS_COMES_MS = 100

/** Reports whether the window has the focus, and whether the system is set to dark. */
export function reportPageState(signal: (signal: PageSignal) => void): Pick<PageReceiver, 'reportFocus'> {
  const reportFocus = () => signal({ kind: 'focus', focused: document.hasFocus() })
  addEventListener('focus', reportFocus)
  // A frame inside the page that takes the focus blurs the page too; the window keeps it.
  addEventListener('blur', () => setTimeout(reportFocus))
  reportFocus()

  const reportRestored = () => {
    if (!document.hidden && !document.hasFocus()) signal({ kind: 'restored' })
  }
  document.addEventListener('visibilitychange', () => setTimeout(reportRestored, FOCUS_COMES_MS))

  const dark = matchMedia('(prefers-color-scheme: dark)')
  const reportDark = () => signal({ kind: 'dark', dark: dark.matches })
  dark.addEventListener('change', reportDark)
  reportDark()
  return { reportFocus }
}
