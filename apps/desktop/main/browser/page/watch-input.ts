import type { Pane } from '../../../shell/shell-types'
import type { ElementPlace } from './element-refs'
import { resolveElement } from './elements'

/**
 * For functions that run in a page with an element as `this`: stops what comes to something else, before the page's own
 * listeners hear of it. `isMissed` also gets its last answer.
 */
export const STOP_MISSED = `
  const stopMissed = (views, types, isMissed) => {
    const watch = { isMissed: false }
    const check = (event) => {
      if (!event.isTrusted) return
      watch.isMissed = isMissed(event, watch.isMissed)
      if (!watch.isMissed) return
      event.preventDefault()
      event.stopImmediatePropagation()
    }
    const each = (change) => views.forEach((view) => types.forEach((type) => view[change](type, check, true)))
    each('addEventListener')
    const own = this.ownerDocument.defaultView
    watch.end = () => {
      each('removeEventListener')
      own.removeEventListener('pagehide', watch.end)
      return watch.isMissed
    }
    // Whoever goes back gets the page as it was left, and it would take no other click.
    own.addEventListener('pagehide', watch.end)
    return watch
  }
`

const watched = new WeakMap<Pane, Promise<boolean>>()

/** What the user does must wait for its end, also once they have stopped the agent: the page can't tell it from that. */
export function whileWatched<Result>(pane: Pane, work: () => Promise<Result>): Promise<Result> {
  const working = work()
  let stopListening = () => {}
  const ended = new Promise<boolean>((resolve) => {
    stopListening = pane.onProtocolEvent((method, { frame }, frameId) => {
      const isNewPage = method === 'Page.frameNavigated' && !(frame as { parentId?: string }).parentId
      if (!frameId && (isNewPage || method === 'Inspector.targetCrashed')) resolve(false)
    })
    const end = () => resolve(true)
    working.then(end, end)
  }).finally(() => {
    stopListening()
    if (watched.get(pane) === ended) watched.delete(pane)
  })
  watched.set(pane, ended)
  return working
}

/** Gives whether the page is still there that the user sees. */
export const untilUnwatched = async (pane: Pane): Promise<boolean> => (await watched.get(pane)) ?? true

/** Calls a function that gives such a watch. What it gives itself ends the watch, and says whether something was stopped. */
export async function beginWatch(
  pane: Pane,
  place: ElementPlace,
  source: string,
  ...args: unknown[]
): Promise<() => Promise<boolean>> {
  const call = <Result>(objectId: string, functionDeclaration: string, more: object) =>
    pane.protocol<{ result: Result }>(
      'Runtime.callFunctionOn',
      { objectId, functionDeclaration, ...more },
      place.frameId,
    )
  const element = await resolveElement(pane, place)
  const { result } = await call<{ objectId: string }>(element, source, {
    arguments: args.map((value) => ({ value })),
  })
  return () =>
    call<{ value: boolean }>(result.objectId, 'function () { return this.end() }', {
      returnByValue: true,
    }).then(
      ({ result: { value } }) => value,
      // The input has led to another page.
      () => false,
    )
}
