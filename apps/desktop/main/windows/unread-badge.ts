import type { Shell } from '../../shell/shell-types'
import { mainLog } from '../logs/main-log'

export type UpdateBadge = (count: number) => void

/** Shows the number of unread sessions at the app's launcher. */
export function createUnreadBadge(shell: Shell): UpdateBadge {
  let shown = 0
  return (count) => {
    if (count === shown) return
    shown = count
    shell.setBadge(count).catch((error) => mainLog.error('Failed to update badge count:', error))
  }
}
