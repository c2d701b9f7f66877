import type { DesktopApi } from '../transport/desktop-api'

declare global {
  interface Window {
    desktopApi: DesktopApi
  }
}
