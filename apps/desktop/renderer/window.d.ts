import type { DesktopApi } from '../transport/desktop-api'
import type { BrowserToolbarApi } from '../transport/pane-view'

declare global {
  interface Window {
    desktopApi: DesktopApi
    /** Only in the window of a web page, which has nothing else of the app. */
    browserToolbar: BrowserToolbarApi
  }
}
