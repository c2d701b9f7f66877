import { getWorkspaces } from '@lumet/shared/config/workspaces/workspace-registry'
import { mainLog } from '../logs/main-log'
import type { WindowManager } from '../windows/window-manager'
import { parseDeepLink } from '@lumet/shared/protocol/deep-link'

export interface DeepLinkResult {
  success: boolean
  error?: string
  windowId?: number
}

/** Brings the window to the front that the link means, or opens it, and has its page go there. */
export async function handleDeepLink(link: string, windows: WindowManager): Promise<DeepLinkResult> {
  const target = parseDeepLink(link)
  if (!target) {
    // The return from a sign-in is no navigation.
    return link.includes('auth-callback')
      ? { success: true }
      : { success: false, error: 'Invalid deep link URL' }
  }
  mainLog.info('[DeepLink] Handling:', target)
  const { windowMode, workspaceId } = target
  // Its window would have nothing to show.
  if (workspaceId && !isKnownWorkspace(workspaceId)) return { success: false, error: 'Invalid deep link URL' }
  if (windowMode) {
    const chosen = workspaceId || windows.getActiveWorkspaceId()
    if (!chosen) {
      mainLog.error('[DeepLink] No workspace available for new window')
      return { success: false, error: 'No workspace available for new window' }
    }
    const options = { workspaceId: chosen, focused: windowMode === 'focused', initialDeepLink: link }
    return { success: true, windowId: (await windows.createWindow(options)).id }
  }

  const window = workspaceId ? await windows.focusOrCreateWindow(workspaceId) : windows.getLastActiveWindow()
  if (!window) return { success: false, error: 'No active window to navigate' }
  if (!workspaceId) window.focus()
  await windows.navigate(window, target)
  return { success: true, windowId: window.alive ? window.id : -1 }
}

/** A thin client has none of its own: there the server of its windows knows. */
function isKnownWorkspace(workspaceId: string): boolean {
  return Boolean(process.env.LUMET_SERVER_URL) || getWorkspaces().some(({ id }) => id === workspaceId)
}
