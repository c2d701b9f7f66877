/*
 * Answers the SYSTEM_GUI calls of pages: updates, the badge, notifications and the window menu.
 * Menu commands and notifications first go through findOwnWindow, which looks up the caller's
 * window from its request context; without one they do nothing. The update and notification
 * settings go straight to the shared app settings, whoever asks. The handlers keep no state of
 * their own.
 */
import { i18n } from '@lumet/shared/i18n/setup'
import type { HandlerDeps } from '@lumet/server-core/handlers/handler-deps'
import { registerHandlers } from '@lumet/server-core/handlers/register-handlers'
import {
  getDismissedUpdateVersion,
  getNotificationsEnabled,
  setDismissedUpdateVersion,
  setNotificationsEnabled,
} from '@lumet/shared/config/app-settings'
import { SYSTEM_GUI } from '@lumet/shared/protocol/contracts/system-gui'
import type { RequestContext, RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import type { EditCommand, Win } from '../../shell/shell-types'
import { checkForUpdates, getUpdateInfo, installUpdate } from '../auto-update'
import { showNotification, tellsOf } from '../windows/notifications'
import type { WindowHost } from './desktop-host'
import { findOwnWindow } from './own-window'

/** Updates, the signals of the desktop, and the menus that pages draw themselves. */
export function registerSystemGuiHandlers(
  server: RpcServer,
  { sessionManager, platform }: Pick<HandlerDeps, 'platform'> & Partial<HandlerDeps>,
  { shell, windows }: WindowHost,
): void {
  // Wraps a menu action so that it runs on the caller's window, looked up anew at each call. The
  // action is awaited, so its failure reaches the caller, but its result is not passed on.
  // menuQuit goes through here too although it ignores the window, so a caller without one can't
  // quit the app with it.
  const onOwnWindow = (act: (window: Win) => unknown) => async (ctx: RequestContext) => {
    const own = findOwnWindow(windows, ctx)
    if (own) await act(own)
  }
  const edit = (command: EditCommand) => onOwnWindow((own) => own.edit(command))

  registerHandlers(server, SYSTEM_GUI, {
    checkForUpdates: () => checkForUpdates(),
    getUpdateInfo: () => getUpdateInfo(),
    installUpdate: () => installUpdate(),
    dismissUpdate: (_ctx, version) => setDismissedUpdateVersion(version),
    getDismissedUpdate: () => getDismissedUpdateVersion(),

    refreshBadge: async () => {
      // A failed start is swallowed, so the badge is refreshed even then. Without a session
      // manager both lines do nothing.
      await sessionManager?.waitForInit().catch(() => {})
      sessionManager?.refreshBadge()
    },
    // The shell shows the number itself, so no page is ever asked to draw an icon.
    setDockIconWithBadge: () => {},
    // True while the shell has a focused window, whichever window the caller belongs to.
    getWindowFocusState: () => shell.focused() !== null,

    showNotification: (ctx, title, body, workspaceId, sessionId) => {
      const own = findOwnWindow(windows, ctx)
      if (own && tellsOf({ workspaceId, sessionId }, own, shell, windows))
        showNotification(shell, windows, { title, body, workspaceId, sessionId })
    },
    getNotificationsEnabled: () => getNotificationsEnabled(),
    setNotificationsEnabled: (_ctx, enabled) => {
      // Stored before the early return, so that switching off is saved too; only switching on
      // shows a notification.
      setNotificationsEnabled(enabled)
      if (!enabled) return
      showNotification(shell, windows, {
        title: i18n.t('notification.enabled'),
        body: i18n.t('notification.enabledBody'),
        workspaceId: '',
        sessionId: '',
      })
    },

    menuQuit: onOwnWindow(() => platform.quit?.()),
    menuNewWindow: onOwnWindow(async (own) => {
      // The new window shows the workspace of the caller's window; if that has none, nothing
      // opens.
      const workspaceId = windows.getWorkspaceForWindow(own.id)
      if (workspaceId) await windows.createWindow({ workspaceId })
    }),
    menuMinimize: onOwnWindow((own) => own.minimize()),
    menuMaximize: onOwnWindow(async (own) => ((await own.isMaximized()) ? own.restore() : own.maximize())),
    menuZoomIn: onOwnWindow((own) => own.zoom(1)),
    menuZoomOut: onOwnWindow((own) => own.zoom(-1)),
    menuZoomReset: onOwnWindow((own) => own.zoom(0)),
    menuToggleDevTools: onOwnWindow((own) => own.devTools()),
    menuUndo: edit('undo'),
    menuRedo: edit('redo'),
    menuCut: edit('cut'),
    menuCopy: edit('copy'),
    menuPaste: edit('paste'),
    menuSelectAll: edit('selectAll'),
  })
}
