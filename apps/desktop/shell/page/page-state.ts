import type { PageReceiver, PageSignal } from './page-protocol'

/** A window that was minimised comes and goes a few times before it stays, and gets the focus only then. */
const VISIBILITY_SETTLES_MS = 150
const FRAME_CHECK_MS = 500

/** Reports whether the window has the focus, and whether the system is set to dark. */
export function reportPageState(signal: (signal: PageSignal) => void): Pick<PageReceiver, 'reportFocus'> {
  const reportFocus = () => signal({ kind: 'focus', focused: document.hasFocus() })
  let watching: ReturnType<typeof setTimeout>
  // Once the frame is gone that had the focus, no event would tell any more that the window loses it.
  const watchFrame = (focused: Element | null) => {
    if (!(focused instanceof HTMLIFrameElement)) return
    if (focused.isConnected) watching = setTimeout(watchFrame, FRAME_CHECK_MS, focused)
    else {
      window.focus()
      reportFocus()
    }
  }
  addEventListener('focus', () => {
    clearTimeout(watching)
    reportFocus()
  })
  // A frame inside the page that takes the focus blurs the page too; the window keeps it.
  addEventListener('blur', () => {
    clearTimeout(watching)
    watching = setTimeout(() => {
      reportFocus()
      watchFrame(document.activeElement)
    })
  })
  reportFocus()

  let settling: ReturnType<typeof setTimeout>
  const reportVisibility = () =>
    signal({ kind: 'visibility', hidden: document.hidden, focused: document.hasFocus() })
  document.addEventListener('visibilitychange', () => {
    clearTimeout(settling)
    if (document.hidden) reportVisibility()
    else settling = setTimeout(reportVisibility, VISIBILITY_SETTLES_MS)
  })

  const dark = matchMedia('(prefers-color-scheme: dark)')
  const reportDark = () => signal({ kind: 'dark', dark: dark.matches })
  dark.addEventListener('change', reportDark)
  reportDark()
  return { reportFocus }
}
