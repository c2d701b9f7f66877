import { SYSTEM_GUI } from '@lumet/shared/protocol/contracts/system-gui'
import type { Shell, Win } from '../../shell/shell-types'
import { mainLog } from '../logs/main-log'
import type { WindowManager } from './window-manager'

export interface SessionNotification {
  title: string
  body: string
  /** Both empty: it belongs to no session. */
  workspaceId: string
  sessionId: string
}

export function showNotification(
  shell: Shell,
  windows: WindowManager,
  { title, body, workspaceId, sessionId }: SessionNotification,
): void {
  const onClick = () => {
    handleNotificationClick(windows, workspaceId, sessionId).catch((error) => {
      mainLog.error('Failed to follow a notification:', error)
    })
  }
  shell.notify({ title, body, onClick }).catch((error: unknown) => {
    mainLog.error('Failed to show notification:', error)
  })
}

/** As long as two windows may be apart that look now and then at a workspace which none shows. */
const ECHO_MS = 10_000
const toldOfNone = new Set<string>()

/** Every window of a workspace hears of its news. One of them tells, and none while somebody looks at one. */
export function tellsOf(
  { workspaceId, sessionId }: Pick<SessionNotification, 'workspaceId' | 'sessionId'>,
  own: Win,
  shell: Shell,
  windows: WindowManager,
): boolean {
  const ofWorkspace = windows.getAllWindowsForWorkspace(workspaceId)
  const focused = shell.focused()
  if (focused && ofWorkspace.includes(focused)) return false
  if (ofWorkspace.length > 0) return ofWorkspace[0] === own
  const chat = `${workspaceId} ${sessionId}`
  if (toldOfNone.has(chat)) return false
  toldOfNone.add(chat)
  setTimeout(() => toldOfNone.delete(chat), ECHO_MS).unref()
  return true
}

/** Brings the workspace's window to the front, or opens it, with the session in it. */
export async function handleNotificationClick(
  windows: WindowManager,
  workspaceId: string,
  sessionId: string,
): Promise<void> {
  if (!workspaceId) return windows.getLastActiveWindow()?.focus()
  const window = await windows.focusOrCreateWindow(workspaceId)
  await windows.pushWhenReady(window, SYSTEM_GUI.onNotificationNavigate, { workspaceId, sessionId })
}
