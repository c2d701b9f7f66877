import type { Pane } from '../../../shell/shell-types'
import { CLICK_RULES } from './click-rules'
import type { ElementPlace } from './element-refs'
import { callOn, findFrameOwner, resolveElement } from './elements'

/** What stands in the element's row: the largest part of the page that holds none like it. */
const READ_ROW = `
  const describe = ({ textContent, ariaLabel }) => (ariaLabel ?? '') + textContent
  const readRow = () => {
    const nameAlike = (element) => describe(element).replace(/\\d+/g, '#')
    const name = nameAlike(this)
    const others = [...this.getRootNode().querySelectorAll(CSS.escape(this.localName))].filter(
      (each) => each !== this && each.childElementCount === this.childElementCount && nameAlike(each) === name,
    )
    let row = this
    const isOwn = (part) => part && !others.some((each) => part.contains(each))
    while (others.length > 0 && isOwn(row.parentElement)) row = row.parentElement
    return describe(this) + row.textContent
  }
`

export const readRow = (pane: Pane, place: ElementPlace): Promise<string> =>
  callOn(pane, place, `function () { ${READ_ROW} return readRow() }`)

/** Stops a press that would reach something else, before the page's own listeners hear of it. */
const WATCH = `function (row) {
  ${CLICK_RULES}
  ${READ_ROW}
  const control = this.closest(CONTROLS)
  const isOver = ({ clientX: x, clientY: y }) => {
    const { left, right, top, bottom } = this.getBoundingClientRect()
    return x >= left && x <= right && y >= top && y <= bottom
  }
  const isReached = (event) => {
    const path = event.composedPath()
    const found = path.find((node) => node.getRootNode?.() === this.getRootNode()) ?? path[0]
    // Icons may change under the pointer.
    if (!this.isConnected) return !!control?.contains(found)
    return isWithin(found, this) || standsForIt(found) || (isOver(event) && leavesItTo(found))
  }
  const watch = { isMissed: false }
  const check = (event) => {
    if (!event.isTrusted) return
    if (event.type === 'pointerdown') watch.isMissed = !isReached(event) || (row !== undefined && readRow() !== row)
    if (!watch.isMissed) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  const views = [this.ownerDocument.defaultView]
  while (views[0].frameElement) views.unshift(views[0].parent)
  const types = ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click']
  const each = (change) => views.forEach((view) => types.forEach((type) => view[change](type, check, true)))
  each('addEventListener')
  const own = views.at(-1)
  watch.end = () => {
    each('removeEventListener')
    own.removeEventListener('pagehide', watch.end)
    return watch.isMissed
  }
  // Whoever goes back gets the page as it was left, and it would take no other click.
  own.addEventListener('pagehide', watch.end)
  return watch
}`

/**
 * Whether a press came to the element. A page may move or change anything between the last look at it and the press, so
 * only the page can tell, at that moment.
 */
export async function watchPress(
  pane: Pane,
  place: ElementPlace,
  row: string | undefined,
  act: () => Promise<void>,
): Promise<boolean> {
  const { frameId } = place
  // What covers a frame with a process of its own gets the press in the page around it.
  const owner = frameId && (await findFrameOwner(pane, frameId))
  const watches: (() => Promise<boolean>)[] = []
  let areMissed: boolean[] = []
  try {
    watches.push(await begin(pane, place, row))
    if (owner) watches.push(await begin(pane, owner))
    await act()
  } finally {
    areMissed = await Promise.all(watches.map((end) => end()))
  }
  return !areMissed.includes(true)
}

async function begin(pane: Pane, place: ElementPlace, row?: string): Promise<() => Promise<boolean>> {
  const call = <Result>(objectId: string, functionDeclaration: string, more: object) =>
    pane.protocol<{ result: Result }>(
      'Runtime.callFunctionOn',
      { objectId, functionDeclaration, ...more },
      place.frameId,
    )
  const element = await resolveElement(pane, place)
  const { result } = await call<{ objectId: string }>(element, WATCH, { arguments: [{ value: row }] })
  return () =>
    call<{ value: boolean }>(result.objectId, 'function () { return this.end() }', {
      returnByValue: true,
    }).then(
      ({ result: { value } }) => value,
      // The press has led to another page.
      () => false,
    )
}
