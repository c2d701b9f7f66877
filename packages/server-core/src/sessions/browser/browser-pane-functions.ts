/*
 * Gives a session's agent its browser functions on top of the pane manager that all sessions
 * share. Page operations go through inPage, which finds the session's window at each call, refuses
 * what was meant for another page, and notes the address afterwards. Release, close and hide go
 * through changeWindow, which reports a refusal as a "noop" result, whereas focusWindow throws.
 * Both ways depend on the memory of the page seen last, which is keyed by the session object and
 * so survives a change of its id.
 */
import type { Logger } from '@lumet/core/scoped-logger'
import type {
  BrowserLifecycleResult,
  BrowserPaneFns,
} from '@lumet/session-tools-core/browser/browser-pane-fns'
import type { BrowserPageOperations } from '@lumet/shared/protocol/browser-page'
import type { BrowserPaneManager } from './browser-pane-manager'
import {
  explainLock,
  explainUnknownWindow,
  findOwnWindow,
  resolveLifecycleWindowTarget,
} from './browser-window-target'
import { findSeenId, forgetSeen, noteAddress, noteSeen, requireSeen } from './seen-pages'

/**
 * One session's hold on the browser, for its agent's browser tool. What it does in a page happens in the session's own
 * window, which is made when needed and not brought to the front. The session may take another id at any time.
 */
export function createBrowserPaneFns(
  panes: BrowserPaneManager,
  session: { readonly id: string },
  log: Pick<Logger, 'info'>,
): BrowserPaneFns {
  // For the log only. An instance that can't be found still gives a line, with "unknown", "none"
  // and false.
  const describe = (instanceId: string): string => {
    const { ownerType, ownerSessionId, isVisible } = panes.getInstance(instanceId) ?? {}
    return `ownerType=${ownerType ?? 'unknown'} ownerSessionId=${ownerSessionId ?? 'none'} visible=${isVisible ?? false}`
  }

  // The label goes to the log, while the name picks the manager's method and the rule that
  // requireSeen applies to it.
  const inPage = <Name extends keyof BrowserPageOperations>(
    toolLabel: string,
    name: Name,
  ): BrowserPageOperations[Name] => {
    const work = async (...args: unknown[]) => {
      // Between its turns, no page is the agent's.
      const isBack = panes.listInstances().every(({ boundSessionId }) => boundSessionId !== session.id)
      // The bound windows are read before this line, so `isBack` tells how things stood before the
      // call asked for a window.
      const instanceId = panes.createForSession(session.id, { show: false })
      const ids = `session=${session.id} instance=${instanceId}`
      log.info(`[browser-pane] tool target resolved: ${toolLabel} ${ids} ${describe(instanceId)}`)
      // A function, since the address is needed twice: before the operation to compare it, and
      // after it to note where it led.
      const readUrl = () => panes.getInstance(instanceId)?.currentUrl
      // Stands before the `try`, so a refusal rejects the call without running the operation or
      // noting an address.
      requireSeen(session, name, { instanceId, url: readUrl(), isBack })
      const operation = panes[name] as (id: string, ...args: unknown[]) => unknown
      try {
        // The `await` keeps `finally` back until the operation has ended. Without it, the address
        // would be read while a navigation is still under way. `call` keeps the manager as `this`.
        return await operation.call(panes, instanceId, ...args)
      } finally {
        // Runs after a failure too, since an operation may have changed the page before it failed.
        noteAddress(session, instanceId, readUrl())
      }
    }
    return work as BrowserPageOperations[Name]
  }
  const resize = inPage('browser_window_resize', 'windowResize')

  async function openPanel({ background = false }: { background?: boolean } = {}) {
    const instanceId = background
      ? panes.createForSession(session.id, { show: false })
      : panes.focusBoundForSession(session.id)
    // Replaces the whole record, with any mark that the page was left, so the agent may type here
    // straight away.
    noteSeen(session, { instanceId, url: panes.getInstance(instanceId)?.currentUrl })
    const ids = `session=${session.id} instance=${instanceId} background=${background}`
    log.info(`[browser-pane] route decision: browser_open ${ids} ${describe(instanceId)}`)
    return { instanceId }
  }

  async function focusWindow(requestedId?: string) {
    const windows = panes.listInstances()
    if (windows.length === 0) throw new Error('No browser windows available to focus. Use "open" first.')
    // A requested id must match exactly. It never falls back to the session's own window.
    const target = requestedId
      ? windows.find(({ id }) => id === requestedId)
      : findOwnWindow(windows, session.id, findSeenId(session))
    if (!target) {
      const hint =
        'No browser window is currently bound to this session. Use "open --foreground" to create or reuse one.'
      throw new Error(requestedId ? explainUnknownWindow(requestedId) : hint)
    }
    // Ownership is not asked about, so a window that another session opened but isn't bound to can
    // be taken over.
    const lock = explainLock(target, session.id)
    if (lock) throw new Error(lock)
    panes.bindSession(target.id, session.id)
    panes.focus(target.id)
    const { title = target.title, currentUrl: url = target.url } = panes.getInstance(target.id) ?? {}
    // From here on, an unnamed close or hide finds this window even if the session owns an earlier
    // one and the binding has ended.
    noteSeen(session, { instanceId: target.id, url })
    return { instanceId: target.id, title, url }
  }

  /** Does the work on the window that the command is for, if the session may have it. */
  function changeWindow(
    command: 'release' | 'close' | 'hide',
    requestedInstanceId: string | undefined,
    work: (id: string) => Pick<BrowserLifecycleResult, 'action' | 'reason'>,
  ): BrowserLifecycleResult {
    const { target, reason: refusal } = resolveLifecycleWindowTarget(
      panes.listInstances(),
      session.id,
      command,
      requestedInstanceId,
      findSeenId(session),
    )
    // Without a target the work is never called, and the reason for the refusal becomes the reason
    // of the result.
    const { action, reason } = target ? work(target.id) : { action: 'noop' as const, reason: refusal }
    const ids = `session=${session.id} requested=${requestedInstanceId ?? 'auto'}`
    const resolved = target ? ` resolved=${target.id}` : ''
    log.info(
      `[browser-pane] lifecycle ${command} ${ids}${resolved} result=${action} reason=${reason ?? 'none'}`,
    )
    // A window can be resolved and yet unaffected: a close held back by typed text names it in
    // `resolvedInstanceId` and leaves `affectedIds` empty.
    return {
      action,
      requestedInstanceId,
      resolvedInstanceId: target?.id,
      affectedIds: target && action !== 'noop' ? [target.id] : [],
      reason,
    }
  }

  // clearDadudControl returns nothing, so what it did is found by comparing the overlays before
  // and after. With a and b before and b after, a was released. Overlays of other sessions stand
  // in both lists and drop out.
  function releaseAll(): BrowserLifecycleResult {
    const getControlled = () =>
      panes.listInstances().flatMap(({ id, dadudControlActive }) => (dadudControlActive ? [id] : []))
    const before = getControlled()
    panes.clearDadudControl(session.id)
    const after = getControlled()
    const counts = `${before.length}->${after.length}`
    log.info(`[browser-pane] lifecycle release-all session=${session.id} overlays=${counts}`)
    const affectedIds = before.filter((id) => !after.includes(id))
    return affectedIds.length > 0
      ? { action: 'released', requestedInstanceId: 'all', affectedIds }
      : {
          action: 'noop',
          requestedInstanceId: 'all',
          affectedIds,
          reason: 'No active overlay was found for this session.',
        }
  }

  return {
    openPanel,
    navigate: inPage('browser_navigate', 'navigate'),
    snapshot: inPage('browser_snapshot', 'getAccessibilitySnapshot'),
    click: inPage('browser_click', 'clickElement'),
    clickAt: inPage('browser_click_at', 'clickAtCoordinates'),
    drag: inPage('browser_drag', 'drag'),
    fill: inPage('browser_fill', 'fillElement'),
    type: inPage('browser_type', 'typeText'),
    select: inPage('browser_select', 'selectOption'),
    setClipboard: inPage('browser_set_clipboard', 'setClipboard'),
    getClipboard: inPage('browser_get_clipboard', 'getClipboard'),
    screenshot: inPage('browser_screenshot', 'screenshot'),
    screenshotRegion: inPage('browser_screenshot_region', 'screenshotRegion'),
    getConsoleLogs: inPage('browser_console', 'getConsoleLogs'),
    // The tool passes one object, the page operation takes two numbers, width first.
    windowResize: ({ width, height }: { width: number; height: number }) => resize(width, height),
    getNetworkLogs: inPage('browser_network', 'getNetworkLogs'),
    waitFor: inPage('browser_wait', 'waitFor'),
    sendKey: inPage('browser_key', 'sendKey'),
    getDownloads: inPage('browser_downloads', 'getDownloads'),
    upload: inPage('browser_upload', 'uploadFile'),
    scroll: inPage('browser_scroll', 'scroll'),
    goBack: inPage('browser_back', 'goBack'),
    goForward: inPage('browser_forward', 'goForward'),
    evaluate: inPage('browser_evaluate', 'evaluate'),
    focusWindow,
    // "all" is a reserved word here and is never looked up as a window id.
    releaseControl: async (requestedId?: string) =>
      requestedId === 'all'
        ? releaseAll()
        : changeWindow('release', requestedId, (id) => {
            const { released, reason } = panes.clearDadudControlForInstance(id, session.id)
            return { action: released ? 'released' : 'noop', reason }
          }),
    closeWindow: async (requestedId?: string) =>
      changeWindow('close', requestedId, (id) => {
        const seenId = findSeenId(session)
        // Without a name, the search falls back to another owned window when the seen one is gone.
        // If "popup" was seen and only "shop" is left, nothing closes, and the agent must name
        // "shop" to close it.
        if (!requestedId && seenId && seenId !== id) {
          const reason = `You don't have ${seenId} any more. "close ${id}" would close another one.`
          return { action: 'noop', reason }
        }
        // Has to come after the check above: the manager tells of typed text only once, and a call
        // refused for another reason would use up that warning.
        if (panes.takeUserText(id)) {
          const reason =
            'What the user has typed in this page would be lost. Ask them first. The same again closes it.'
          return { action: 'noop', reason }
        }
        panes.destroyInstance(id)
        // Only the closed window is forgotten. Closing another one by name leaves the memory of
        // the seen page as it was.
        if (seenId === id) forgetSeen(session)
        return { action: 'closed' }
      }),
    hideWindow: async (requestedId?: string) =>
      changeWindow('hide', requestedId, (id) => {
        panes.hide(id)
        return { action: 'hidden' }
      }),
    // Lists the windows of other sessions too, without a filter.
    listWindows: async () => panes.listInstances(),
    detectChallenge: inPage('browser_detect_challenge', 'detectSecurityChallenge'),
  }
}
