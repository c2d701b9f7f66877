import type { Shell } from '../../shell/shell-types'
import type { BuiltInBrowser } from '../browser/built-in-browser'
import type { KeepAwake } from '../keep-awake'
import type { WindowManager } from '../window-manager'

/** What only the desktop has for its handlers. */
export interface DesktopHost {
  shell: Shell
  windows: WindowManager
  keepAwake: KeepAwake
  browser: BuiltInBrowser
}
