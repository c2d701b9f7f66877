import type { PageReceiver, PageSignal } from './page-protocol'

/** Reports whether the window has the focus, and whether the system is set to dark. */
export function reportPageState(signal: (signal: PageSignal) => void): Pick<PageReceiver, 'reportFocus'> {
  const reportFocus = () => signal({ kind: 'focus', focused: document.hasFocus() })
  addEventListener('focus', reportFocus)
  // A frame inside the page that takes the focus blurs the page too; the window keeps it.
  addEventListener('blur', () => setTimeout(reportFocus))
  reportFocus()

  const dark = matchMedia('(prefers-color-scheme: dark)')
  const reportDark = () => signal({ kind: 'dark', dark: dark.matches })
  dark.addEventListener('change', reportDark)
  reportDark()
  return { reportFocus }
}
