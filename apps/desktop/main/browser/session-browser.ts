/*
 * Ties chat sessions to browser pages and lets their agents act there. A page's info tells which
 * session is bound to it now and which one owns it; the two may differ, and an unbound page keeps
 * its owner. `findFor` chooses a page, `bind` and `letGo` change who works in it, and `byId` turns
 * calls with a page's id into operations on that page. Two maps hold what has to outlast a
 * binding: the label of an agent's control and the page used last. Both are keyed by session id,
 * so a rename has to move their entries too.
 */
import type {
  BrowserPaneManager,
  PageOperationsById,
} from '@lumet/server-core/sessions/browser/browser-pane-manager'
import { explainLock, explainOwner } from '@lumet/server-core/sessions/browser/browser-window-target'
import type { BrowserPageOperations } from '@lumet/shared/protocol/browser-page'
import { mainLog } from '../logs/main-log'
import { TYPING_PAUSE_MS, type BrowserInstance, type BrowserInstances } from './browser-instances'

/** Which session works in which browser, and what its agent does there. */
export function createSessionBrowser(
  instances: BrowserInstances,
  operationsOf: (instance: BrowserInstance) => BrowserPageOperations,
): BrowserPaneManager {
  // Worked out from the pages at each call, so there is no second list of bindings to keep in
  // step. The result is a new array.
  const boundTo = (sessionId: string) =>
    instances.all().filter(({ info }) => info.boundSessionId === sessionId)

  /** What the agents at work are doing, by session. */
  const controls = new Map<string, string>()
  // Sets the flag and the label together; `release` takes both back.
  const showControl = (instance: BrowserInstance, dadudControlLabel: string) =>
    instances.change(instance, { dadudControlActive: true, dadudControlLabel })

  /** The page that each session has worked in last: it goes on there in its next turn. */
  const lastPages = new Map<string, string>()

  // An owner, once set, is kept: a page owned by `b` that gets bound to `a` has `a` as its bound
  // session and `b` as its owner.
  const bind = (instance: BrowserInstance, sessionId: string) => {
    lastPages.set(sessionId, instance.info.id)
    instances.change(instance, {
      boundSessionId: sessionId,
      ownerType: 'session',
      ownerSessionId: instance.info.ownerSessionId ?? sessionId,
    })
    // Control may have begun before the session had a page, or in another one, so a newly bound
    // page catches up on the label here.
    const label = controls.get(sessionId)
    if (label !== undefined) showControl(instance, label)
  }

  /** Its page stays the session's own, but the agent works in another. */
  const letGo = (instance: BrowserInstance, sessionId: string) => {
    // Needed before the page is unbound for good: `clearDadudControl` looks at bound pages only
    // and would leave the label standing. The entry in `controls` stays, so the session's next
    // page shows it again.
    release(instance)
    instance.agentTurns++
    const ownerSessionId = instance.info.ownerSessionId ?? sessionId
    instances.change(instance, { boundSessionId: null, ownerType: 'manual', ownerSessionId })
  }

  /** A page that another session keeps open for its user is left alone, and so is one that the user has opened, though hidden. */
  const findFor = (sessionId: string): BrowserInstance | undefined => {
    // Pages bound to any session are left out here, so the later choices cannot take one away from
    // a session at work.
    const free = instances.all().filter(({ info }) => !info.boundSessionId)
    const isUnused = ({ info: { ownerSessionId, isVisible, url } }: BrowserInstance) =>
      !ownerSessionId && !isVisible && (!url || url === 'about:blank')
    // The order matters. The page used last may be owned by another session, so it is looked for
    // before the session's own pages; an unused page comes last, and undefined means that a new
    // one is needed.
    return (
      boundTo(sessionId)[0] ??
      free.find(({ info }) => info.id === lastPages.get(sessionId)) ??
      free.find(({ info }) => info.ownerSessionId === sessionId) ??
      free.find(isUnused)
    )
  }

  const bringToFront = (instance: BrowserInstance) => {
    // Set before the page is shown, so that keys meant for another window are already held back
    // when this one takes the focus.
    instance.strayKeysUntil = Date.now() + TYPING_PAUSE_MS
    instances.show(instance)
  }

  // Calling it again for the same session gives the same id, because `findFor` starts with the
  // page that is bound already.
  const createForSession = (sessionId: string, { show = false } = {}): string => {
    const instance = findFor(sessionId) ?? instances.create()
    bind(instance, sessionId)
    if (show) bringToFront(instance)
    return instance.info.id
  }

  const release = (instance: BrowserInstance) =>
    instances.change(instance, { dadudControlActive: false, dadudControlLabel: undefined })

  const clearDadudControl = (sessionId: string): void => {
    // Without this, the next `bind` would bring the label back.
    controls.delete(sessionId)
    const controlled = boundTo(sessionId).filter(({ info }) => info.dadudControlActive)
    controlled.forEach(release)
    if (controlled.length > 0) mainLog.info(`[browser-pane] agent control released session=${sessionId}`)
  }

  return {
    ...byId(instances, operationsOf),
    createForSession,
    focusBoundForSession: (sessionId) => createForSession(sessionId, { show: true }),
    // The result is a copy with the address repeated as `currentUrl`; an unknown id gives
    // undefined.
    getInstance: (id) => {
      const info = instances.find(id)?.info
      return info && { ...info, currentUrl: info.url }
    },
    listInstances: () => instances.all().map(({ info }) => info),
    bindSession: (id, sessionId) => {
      const instance = instances.find(id)
      if (!instance) return
      // The page itself is passed over, so binding it again does not interrupt its agent's
      // control. For an unknown id the method has returned by now, and the old binding stands.
      for (const other of boundTo(sessionId)) if (other !== instance) letGo(other, sessionId)
      bind(instance, sessionId)
    },
    focus: (id) => {
      const instance = instances.find(id)
      if (instance) bringToFront(instance)
    },
    hide: (id) => {
      const instance = instances.find(id)
      if (instance) instances.hide(instance)
    },
    // Such frames have processes of their own.
    isOfOtherSite: (id, ref) => instances.find(id)?.refs.look(ref)?.frameId !== undefined,
    takeUserText: (id) => {
      const instance = instances.find(id)
      return !!instance && instances.takeUserText(instance)
    },
    destroyInstance: (id) => {
      const instance = instances.find(id)
      if (instance) instances.destroy(instance)
    },
    destroyForSession: (sessionId) => {
      lastPages.delete(sessionId)
      for (const instance of instances.all()) {
        const { boundSessionId, ownerSessionId } = instance.info
        // The bound session counts before the owner: a page bound to `b` but owned by `a` goes
        // when `b` is destroyed, and stays when `a` is.
        if ((boundSessionId ?? ownerSessionId) === sessionId) instances.destroy(instance)
      }
    },
    setDadudControl: (sessionId, { displayName, intent }) => {
      // `Browser` with the intent `Look up prices` gives `Browser: Look up prices`; a missing or
      // empty intent leaves the name alone.
      const label = intent ? `${displayName}: ${intent}` : displayName
      controls.set(sessionId, label)
      for (const instance of boundTo(sessionId)) showControl(instance, label)
    },
    clearDadudControl,
    clearDadudControlForInstance: (id, sessionId) => {
      const instance = instances.find(id)
      if (!instance) return { released: false, reason: `Browser window "${id}" not found.` }
      const { info } = instance
      // The first reason found is the one reported, so a lock by another session is named before a
      // missing overlay.
      const reason =
        explainLock(info, sessionId) ??
        explainOwner(info, sessionId) ??
        (info.dadudControlActive ? undefined : 'No active agent overlay on the target window.')
      if (reason) return { released: false, reason }
      release(instance)
      return { released: true }
    },
    clearVisualsForSession: clearDadudControl,
    unbindAllForSession: (sessionId) => {
      // `boundTo` has filtered into an array of its own, so unbinding pages within the loop skips
      // none of them.
      for (const instance of boundTo(sessionId)) {
        letGo(instance, sessionId)
        // Read after `letGo`, which fills in the owner where there was none.
        const { id, ownerSessionId } = instance.info
        mainLog.info(
          `[browser-pane] Unbound instance ${id} from session ${sessionId} (owner retained: ${ownerSessionId})`,
        )
      }
    },
    renameSession: (oldId, newId) => {
      // An unbound or unowned page has null here, which equals no old id and so stays null.
      const rename = (id: string | null) => (id === oldId ? newId : id)
      const label = controls.get(oldId)
      controls.delete(oldId)
      if (label !== undefined) controls.set(newId, label)
      const lastPage = lastPages.get(oldId)
      lastPages.delete(oldId)
      if (lastPage) lastPages.set(newId, lastPage)
      for (const instance of instances.all()) {
        const { boundSessionId, ownerSessionId } = instance.info
        instances.change(instance, {
          boundSessionId: rename(boundSessionId),
          ownerSessionId: rename(ownerSessionId),
        })
      }
    },
  }
}

/**
 * A type has no names at runtime, so they are listed here. The `Record` type makes the compiler
 * reject a missing name as well as a surplus one.
 */
const PAGE_OPERATIONS: Record<keyof BrowserPageOperations, true> = {
  navigate: true,
  getAccessibilitySnapshot: true,
  clickElement: true,
  clickAtCoordinates: true,
  drag: true,
  fillElement: true,
  typeText: true,
  selectOption: true,
  setClipboard: true,
  getClipboard: true,
  screenshot: true,
  screenshotRegion: true,
  getConsoleLogs: true,
  getNetworkLogs: true,
  windowResize: true,
  waitFor: true,
  sendKey: true,
  getDownloads: true,
  uploadFile: true,
  scroll: true,
  goBack: true,
  goForward: true,
  evaluate: true,
  detectSecurityChallenge: true,
}

/**
 * Builds one function per name, which looks its page up at each call and passes the remaining
 * arguments on.
 */
function byId(
  instances: BrowserInstances,
  operationsOf: (instance: BrowserInstance) => BrowserPageOperations,
): PageOperationsById {
  const operations = Object.keys(PAGE_OPERATIONS).map((name) => {
    const run = async (id: string, ...args: unknown[]) => {
      // Inside the async function, so that a failed lookup rejects the promise like any other
      // failure.
      const instance = instances.get(id)
      // Taken off its object and called without it, so an operation must not rely on `this`.
      const operation = operationsOf(instance)[name as keyof BrowserPageOperations] as (
        ...args: unknown[]
      ) => Promise<unknown>
      try {
        // The `await` is needed: a promise returned as it is would reject outside this `try`.
        return await operation(...args)
      } catch (error) {
        // Compares the instance and not just the id, as a new page may have the same id. If the
        // page has gone meanwhile, the error says so and keeps the first one as its cause.
        if (instances.find(id) === instance) throw error
        throw new Error(`Browser window was closed (instance: ${id})`, { cause: error })
      }
    }
    return [name, run]
  })
  return Object.fromEntries(operations) as PageOperationsById
}
