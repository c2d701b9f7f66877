/*
 * Splits what handlers receive into two steps, so that those content with the shell and the
 * windows also work without a server.
 */
import type { Shell } from '../../shell/shell-types'
import type { BuiltInBrowser } from '../browser/built-in-browser'
import type { KeepAwake } from '../keep-awake'
import type { WindowManager } from '../windows/window-manager'

export interface WindowHost {
  shell: Shell
  windows: WindowManager
}

/** What only the desktop has for its handlers. */
export interface DesktopHost extends WindowHost {
  keepAwake: KeepAwake
  browser: BuiltInBrowser
}
