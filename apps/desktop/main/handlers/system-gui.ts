import type { HandlerDeps } from '@lumet/server-core/handlers/handler-deps'
import { registerHandlers } from '@lumet/server-core/handlers/register-handlers'
import {
  getDismissedUpdateVersion,
  getNotificationsEnabled,
  setDismissedUpdateVersion,
  setNotificationsEnabled,
} from '@lumet/shared/config/app-settings'
import { RPC_CHANNELS } from '@lumet/shared/protocol/channel-names'
import type { RequestContext, RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import type { EditCommand, Win } from '../../shell/shell-types'
import { checkForUpdates, getUpdateInfo, installUpdate } from '../auto-update'
import { showNotification } from '../notifications'
import type { DesktopHost } from './desktop-host'
import { findOwnWindow } from './own-window'

const { update, badge, window, notification, menu } = RPC_CHANNELS

export const GUI_HANDLED_CHANNELS = [
  update.CHECK,
  update.GET_INFO,
  update.INSTALL,
  update.DISMISS,
  update.GET_DISMISSED,
  badge.REFRESH,
  badge.SET_ICON,
  window.GET_FOCUS_STATE,
  notification.SHOW,
  notification.GET_ENABLED,
  notification.SET_ENABLED,
  menu.QUIT,
  menu.NEW_WINDOW,
  menu.MINIMIZE,
  menu.MAXIMIZE,
  menu.ZOOM_IN,
  menu.ZOOM_OUT,
  menu.ZOOM_RESET,
  menu.TOGGLE_DEV_TOOLS,
  menu.UNDO,
  menu.REDO,
  menu.CUT,
  menu.COPY,
  menu.PASTE,
  menu.SELECT_ALL,
] as const

/** Updates, the signals of the desktop, and the menus that pages draw themselves. */
export function registerSystemGuiHandlers(
  server: RpcServer,
  { sessionManager, platform }: HandlerDeps,
  { shell, windows }: DesktopHost,
): void {
  const onOwnWindow = (act: (window: Win) => unknown) => async (ctx: RequestContext) => {
    const own = findOwnWindow(windows, ctx)
    if (own) await act(own)
  }
  const edit = (command: EditCommand) => onOwnWindow((own) => own.edit(command))

  registerHandlers(server, GUI_HANDLED_CHANNELS, {
    [update.CHECK]: () => checkForUpdates(),
    [update.GET_INFO]: () => getUpdateInfo(),
    [update.INSTALL]: () => installUpdate(),
    [update.DISMISS]: (_ctx, version: string) => setDismissedUpdateVersion(version),
    [update.GET_DISMISSED]: () => getDismissedUpdateVersion(),

    [badge.REFRESH]: async () => {
      await sessionManager.waitForInit().catch(() => {})
      sessionManager.refreshBadge()
    },
    // The shell shows the number itself, so no page is ever asked to draw an icon.
    [badge.SET_ICON]: () => {},
    [window.GET_FOCUS_STATE]: () => shell.focused() !== null,

    [notification.SHOW]: (_ctx, title: string, body: string, workspaceId: string, sessionId: string) =>
      showNotification(shell, windows, { title, body, workspaceId, sessionId }),
    [notification.GET_ENABLED]: () => getNotificationsEnabled(),
    [notification.SET_ENABLED]: (_ctx, enabled: boolean) => {
      setNotificationsEnabled(enabled)
      if (!enabled) return
      const body = 'You will be notified when tasks complete.'
      showNotification(shell, windows, {
        title: 'Notifications enabled',
        body,
        workspaceId: '',
        sessionId: '',
      })
    },

    [menu.QUIT]: onOwnWindow(() => platform.quit?.()),
    [menu.NEW_WINDOW]: onOwnWindow(async (own) => {
      const workspaceId = windows.getWorkspaceForWindow(own.id)
      if (workspaceId) await windows.createWindow({ workspaceId })
    }),
    [menu.MINIMIZE]: onOwnWindow((own) => own.minimize()),
    [menu.MAXIMIZE]: onOwnWindow(async (own) => ((await own.isMaximized()) ? own.restore() : own.maximize())),
    [menu.ZOOM_IN]: onOwnWindow((own) => own.zoom(1)),
    [menu.ZOOM_OUT]: onOwnWindow((own) => own.zoom(-1)),
    [menu.ZOOM_RESET]: onOwnWindow((own) => own.zoom(0)),
    [menu.TOGGLE_DEV_TOOLS]: onOwnWindow((own) => own.devTools()),
    [menu.UNDO]: edit('undo'),
    [menu.REDO]: edit('redo'),
    [menu.CUT]: edit('cut'),
    [menu.COPY]: edit('copy'),
    [menu.PASTE]: edit('paste'),
    [menu.SELECT_ALL]: edit('selectAll'),
  })
}
