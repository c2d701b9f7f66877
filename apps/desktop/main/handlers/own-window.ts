import type { RequestContext } from '@lumet/shared/protocol/rpc-contracts'
import type { Win } from '../../shell/shell-types'
import type { WindowManager } from '../windows/window-manager'

/**
 * The window that a call comes from. Other machines may use this server too, and must not act on the windows of this
 * one: they have none.
 */
export function findOwnWindow(windows: WindowManager, caller: RequestContext): Win | null {
  return windows.isOwnWindow(caller) ? windows.getWindowByWebContentsId(caller.webContentsId) : null
}
