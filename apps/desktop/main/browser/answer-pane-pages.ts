/*
 * Connects the pages that show browser panes with the instances kept in the main process. Messages
 * from pages name a pane by id; most go through `on`, which looks up the instance and then acts on
 * it. News runs the other way: `instances.listen` passes state to the toolbar and pointer, copy
 * and download notices to the window that shows the page. While an agent controls a page,
 * navigation, copying and new input of the user are refused, but stopping, hiding and closing
 * still work.
 */
import { i18n } from '@lumet/shared/i18n/setup'
import type { MainNotices, MainRequests, WindowNotices } from '../../bridge/main-requests'
import type { Pane, PaneInput, Shell, Win, WindowHandler } from '../../shell/shell-types'
import type { MenuCloseNotice } from '../../transport/pane-view'
import type { Answers, BrowserRequest } from '../windows/window-requests'
import { TYPING_PAUSE_MS, type BrowserInstance } from './browser-instances'
import type { BuiltInBrowser } from './built-in-browser'
import { evaluate } from './page/evaluate'
import { reload, stopLoading, unlessSeen } from './page/navigation'
import { wouldSendAgain } from './page/sent-forms'
import { question } from './page-dialogs'
import { isHeld, passOn } from './user-press'

type PaneNews = Extract<keyof WindowNotices, `pane:${string}`>
type PaneNotice = Extract<keyof MainNotices, `pane:${string}`>

/** Serves the pages that show panes: pictures, input, and the toolbar of a pane's own window. */
export function answerPanePages(shell: Shell, { instances, operationsOf, clipboard }: BuiltInBrowser): void {
  /** How high the open menu of each toolbar is. */
  const menus = new Map<BrowserInstance, number>()

  const tellToolbar = <Name extends keyof WindowNotices>(
    instance: BrowserInstance,
    name: Name,
    ...args: Parameters<WindowNotices[Name]>
  ) => {
    // `ownWindow` is unset while the pane is docked or hidden, and then nothing is sent. A window
    // that failed to open is logged by the instances, so the rejection is swallowed here.
    instance.ownWindow?.then(
      (window) => window.send(name, ...args),
      () => {},
    )
  }
  /** Wherever the page is shown. */
  const tellViewer = (instance: BrowserInstance, name: PaneNews, text: string) => {
    const { info, dockWindow, ownWindow } = instance
    // The dock window is a plain value and the own window a promise; wrapping the first lets both
    // take the same path. The dock window may be unset or closed by now, hence the check before
    // sending.
    const window = info.presentation === 'docked' ? Promise.resolve(dockWindow) : ownWindow
    window?.then(
      (open) => open?.alive && open.send(name, info.id, text),
      () => {},
    )
  }
  const closeMenu = (instance: BrowserInstance, reason: MenuCloseNotice['reason']) => {
    // `delete` is true only if a menu was noted as open, so several reasons to close in a row send
    // one notice.
    if (menus.delete(instance)) tellToolbar(instance, 'toolbar:closeMenu', { reason })
  }
  const tellState = (instance: BrowserInstance) => {
    const {
      url,
      title,
      isLoading,
      canGoBack,
      canGoForward,
      themeColor,
      presentation = 'window',
    } = instance.info
    const { dockExpanded = false, dadudControlActive, dadudControlLabel = '' } = instance.info
    // Null means that no agent is in control, while an empty string means control without a label.
    const controlLabel = dadudControlActive ? dadudControlLabel : null
    const state = { url, title, isLoading, canGoBack, canGoForward, themeColor, presentation, dockExpanded }
    tellToolbar(instance, 'toolbar:state', { ...state, controlLabel })
    tellToolbar(instance, 'toolbar:themeColor', themeColor)
  }
  instances.listen({
    changed: tellState,
    removed: () => {},
    interacted: () => {},
    pointed: (instance, pointer) => tellViewer(instance, 'pane:pointer', pointer),
    copied: (instance) => {
      // An agent copies for itself.
      if (instance.info.dadudControlActive) return
      clipboard.read().then(
        (text) => text && tellViewer(instance, 'pane:copied', text),
        () => {},
      )
    },
    saved: (instance, name) => tellViewer(instance, 'pane:saved', name),
    notSaved: (instance, name) => tellViewer(instance, 'pane:notSaved', name),
  })

  /** The agent's page takes no input of the user. */
  const findFree = (id: string): BrowserInstance | undefined => {
    // An unknown id and a page under an agent's control look the same to callers: both give
    // undefined.
    const instance = instances.find(id)
    return instance?.info.dadudControlActive ? undefined : instance
  }
  const on =
    <Args extends unknown[]>(
      find: (id: string) => BrowserInstance | undefined,
      act: (instance: BrowserInstance, ...args: Args) => unknown,
    ) =>
    async (_window: unknown, id: string, ...args: Args): Promise<void> => {
      // A message may arrive after its pane is gone; it is then ignored, unlike the requests that
      // use `instances.get` and fail.
      const instance = find(id)
      if (instance) await act(instance, ...args)
    }
  const find = (id: string) => instances.find(id)
  // For actions that leave the current page: element references are marked as outdated before the
  // navigation starts.
  const findToGo = (id: string) => {
    const instance = findFree(id)
    if (instance) instance.refs.isOutdated = true
    return instance
  }

  const maySendAgain = async (window: Win, pane: Pane): Promise<boolean> => {
    // If the page can't be examined, the reload goes ahead without a question.
    const wouldSend = await wouldSendAgain(pane).catch(() => false)
    if (!wouldSend) return true
    const [message, detail] = [i18n.t('browser.sendAgain'), i18n.t('browser.sendAgainDetail')]
    const { response } = await shell.messageBox(window, question(message, detail, i18n.t('browser.send')))
    return response === 1
  }

  const requests: Answers<Pick<MainRequests, BrowserRequest>> = {
    'pane:getPictureUrl': async (_window, id) => (await instances.get(id).pane).pictureUrl,
    'pane:copy': async (_window, id, cut) => {
      const pane = await instances.get(id).pane
      // Three cases count as a selection: selected text in the page, a focused field whose
      // selection has a length (2 to 5 does, a caret at 5 does not), and a focused iframe, whose
      // own selection is not visible from here.
      const hasSelection = `!!getSelection().toString() || document.activeElement?.selectionStart !== document.activeElement?.selectionEnd || !!document.activeElement?.matches('iframe')`
      // Control is checked after waiting for the pane, since an agent may have taken over in the
      // meantime.
      if (!findFree(id) || !(await evaluate<boolean>(pane, hasSelection))) return ''
      const key = cut ? 'x' : 'c'
      const code = `Key${key.toUpperCase()}`
      // The page gets a real key press with its editing command, so its own handlers can take
      // part. The clipboard is read only after both key events have gone through.
      await pane.input({ type: 'rawKeyDown', key, code, modifiers: 2, commands: [cut ? 'cut' : 'copy'] })
      await pane.input({ type: 'keyUp', key, code })
      return clipboard.read()
    },
    'toolbar:ready': on(find, tellState),
    'toolbar:navigate': on(findToGo, (instance, text: string) =>
      unlessSeen(operationsOf(instance).navigate(text)),
    ),
    'toolbar:goBack': on(findToGo, (instance) => unlessSeen(operationsOf(instance).goBack())),
    'toolbar:goForward': on(findToGo, (instance) => unlessSeen(operationsOf(instance).goForward())),
    'toolbar:reload': async (window, id) => {
      const instance = findFree(id)
      if (!instance) return
      const pane = await instance.pane
      // A crashed page is reloaded without the question about sent forms.
      if (instance.hasCrashed || (await maySendAgain(window, pane))) await reload(pane, instance.hasCrashed)
    },
    'toolbar:stop': on(find, async ({ pane }) => stopLoading(await pane)),
    'toolbar:setMenuGeometry': on(find, (instance, isOpen: boolean, height: number) => {
      // Rounds up and keeps odd values out: 120.4 becomes 121, while -5 and NaN become 0.
      if (isOpen) menus.set(instance, Math.max(0, Math.ceil(height) || 0))
      else closeMenu(instance, 'renderer-close')
    }),
    'toolbar:toggleDockExpanded': on(find, (instance) => {
      const { presentation, dockExpanded } = instance.info
      if (presentation !== 'docked') return
      closeMenu(instance, 'dock-toggle')
      instances.change(instance, { dockExpanded: !dockExpanded })
    }),
    'toolbar:hideWindow': on(find, (instance) => {
      closeMenu(instance, 'window-hide')
      instances.hide(instance)
    }),
    'toolbar:closeWindowEntirely': on(find, (instance) => instances.close(instance)),
  }
  const notices: Answers<Pick<MainNotices, PaneNotice>> = {
    'pane:input': on(find, async (instance, event: PaneInput) => {
      // The lookup is `find` and not `findFree` so that input accepted by `isHeld` still gets
      // through under an agent's control.
      if (!findFree(instance.info.id) && !isHeld(instance, event)) return
      // A press shows that the user has turned to this page, so the keys that follow are meant for
      // it.
      if ('type' in event && event.type === 'mousePressed') {
        instances.interacted(instance.info.id)
        closeMenu(instance, 'overlay-tap')
        instance.strayKeysUntil = 0
      }
      // Events without `x` count as keys here. Each one dropped extends the wait: with a limit of
      // 5000, a key at 4800 moves it to 5800, and only a pause of a full second or a press lets
      // keys in again.
      if (!('x' in event) && Date.now() < instance.strayKeysUntil) {
        instance.strayKeysUntil = Date.now() + TYPING_PAUSE_MS
        return
      }
      // Only input that brings text counts, so arrow keys without text don't lead to a warning
      // about lost typing.
      if ('insert' in event || 'paste' in event || ('text' in event && event.text))
        instance.hasUserText = true
      // Keys and presses may change the page, so references to its elements go stale; moving the
      // pointer or releasing the button leaves them as they are.
      if (!('x' in event) || event.type === 'mousePressed') instance.refs.isOutdated = true
      await passOn(instance, event)
    }),
    'pane:resize': on(find, async ({ info, pane }, width: number, height: number) => {
      // Docked panes get their size through `dock`. Sizes below 1, and NaN, fail the comparison
      // and are ignored.
      if (info.presentation === 'window' && width >= 1 && height >= 1) (await pane).resize(width, height)
    }),
  }
  for (const [name, answer] of Object.entries({ ...requests, ...notices })) {
    // The handlers take different arguments, so they are cast to the one type that the shell
    // registers.
    shell.handle(name, answer as WindowHandler)
  }
}
