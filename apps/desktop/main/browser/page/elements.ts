import type { Pane } from '../../../shell/shell-types'
import type { ElementPlace } from './element-refs'

export interface Point {
  x: number
  y: number
}

/** The corners of a shape, as x and y in turn. */
type Quad = number[]

const GONE = 'The element is not on the page any more. Take a new snapshot.'

/** Calls a function, given as its source, with the element as `this`. */
export async function callOn<Result>(
  pane: Pane,
  { nodeId, frameId }: ElementPlace,
  source: string,
  ...args: unknown[]
): Promise<Result> {
  const { object } = await pane
    .protocol<{ object: { objectId: string } }>('DOM.resolveNode', { backendNodeId: nodeId }, frameId)
    .catch(() => {
      throw new Error(GONE)
    })
  const { result, exceptionDetails } = await pane.protocol<{
    result: { value: Result }
    exceptionDetails?: { exception?: { description?: string } }
  }>(
    'Runtime.callFunctionOn',
    {
      objectId: object.objectId,
      functionDeclaration: source,
      arguments: args.map((value) => ({ value })),
      returnByValue: true,
      awaitPromise: true,
      userGesture: true,
    },
    frameId,
  )
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? 'The page has failed.')
  return result.value
}

/** Where the element lies in the pane, once it is scrolled there. */
export async function findBox(
  pane: Pane,
  place: ElementPlace,
): Promise<Point & { width: number; height: number }> {
  const { nodeId: backendNodeId, frameId } = place
  await pane.protocol('DOM.scrollIntoViewIfNeeded', { backendNodeId }, frameId).catch((error: Error) => {
    throw new Error(/layout|visible/i.test(error.message) ? 'The element is not visible.' : GONE)
  })
  const { quads } = await pane.protocol<{ quads: Quad[] }>('DOM.getContentQuads', { backendNodeId }, frameId)
  const quad = quads.find((each) => each[4]! - each[0]! >= 1 && each[5]! - each[1]! >= 1)
  if (!quad) throw new Error('The element is not visible.')
  const [xs, ys] = [quad.filter((_, i) => i % 2 === 0), quad.filter((_, i) => i % 2 === 1)]
  const corner = frameId ? await findFrameCorner(pane, frameId) : { x: 0, y: 0 }
  const [x, y] = [Math.min(...xs), Math.min(...ys)]
  return { x: x + corner.x, y: y + corner.y, width: Math.max(...xs) - x, height: Math.max(...ys) - y }
}

export async function findCentre(pane: Pane, place: ElementPlace): Promise<Point> {
  const { x, y, width, height } = await findBox(pane, place)
  return { x: x + width / 2, y: y + height / 2 }
}

/** What lies over the element's middle, or over that point of a frame in the page, also in the pages around it. */
const FIND_COVER = `function (pointX, pointY) {
  if (pointX !== undefined && window !== top) return undefined
  const box = [...this.getClientRects()].find(({ width, height }) => width >= 1 && height >= 1)
  if (!box) return undefined
  let [x, y] = [pointX ?? box.x + box.width / 2, pointY ?? box.y + box.height / 2]
  const find = (element) => element.getRootNode().elementFromPoint?.(x, y)
  // As it is drawn: what a page puts into a component's slot stands within the component's own elements.
  const isWithin = (inner, outer) => {
    for (let node = inner; node; node = node.assignedSlot ?? node.parentNode ?? node.host) if (node === outer) return true
    return false
  }
  const describe = (element) => {
    const text = (element.innerText ?? '').trim().replace(/\\s+/g, ' ').slice(0, 80)
    return element.localName + (element.id && '#' + element.id) + (text && ' "' + text + '"')
  }
  let found = find(this)
  // A list of suggestions goes once somebody clicks beside it.
  if (found?.localName === 'pane-picker') {
    found.remove()
    found = find(this)
  }
  // A label passes its click on to the field, and many pages draw a box of their own over the browser's.
  const standsForIt = () =>
    found.closest('label')?.control === this ||
    (/^(checkbox|radio)$/.test(this.type) && this.nextElementSibling?.contains(found)) ||
    (this.getRootNode().mode === 'closed' && isWithin(found, this.getRootNode().host))
  if (found && !isWithin(found, this) && !isWithin(this, found) && !standsForIt()) return describe(found)
  for (let view = this.ownerDocument.defaultView; view.frameElement; view = view.parent) {
    const frame = view.frameElement
    const corner = frame.getBoundingClientRect()
    x += corner.x + frame.clientLeft
    y += corner.y + frame.clientTop
    found = find(frame)
    if (found && found !== frame) return describe(found)
  }
}`

/** How far from the middle of a hidden box or circle that of its label is, unless a link in it would get the click. */
const FIND_LABEL = `function () {
  const label = /^(checkbox|radio)$/.test(this.type) && this.labels?.[0]
  // What lies over a whole frame can't be seen from inside.
  if (!label || window !== top) return undefined
  const [own, its] = [this, label].map((each) => {
    const { x, y, width, height } = each.getBoundingClientRect()
    return { x: x + width / 2, y: y + height / 2 }
  })
  const found = this.getRootNode().elementFromPoint(its.x, its.y)
  return label.contains(found) && !found.closest('a, button') ? { x: its.x - own.x, y: its.y - own.y } : undefined
}`

async function findCover(pane: Pane, place: ElementPlace, { x, y }: Point): Promise<string | undefined> {
  const { frameId } = place
  const cover = await callOn<string | undefined>(pane, place, FIND_COVER)
  if (cover || !frameId) return cover
  // A frame with a process of its own knows nothing of the page around it.
  const owner = await pane
    .protocol<{ backendNodeId: number }>('DOM.getFrameOwner', { frameId })
    .catch(() => undefined)
  return owner && callOn<string | undefined>(pane, { nodeId: owner.backendNodeId }, FIND_COVER, x, y)
}

const TO_THE_MIDDLE = `function () { this.scrollIntoView({ block: 'center', inline: 'center', behavior: 'instant' }) }`

/** Where a click reaches the element. Fails when something else would get it, such as a question about cookies. */
export async function findClickPoint(pane: Pane, place: ElementPlace): Promise<Point> {
  const point = await findCentre(pane, place)
  if (!(await findCover(pane, place, point))) return point
  // A bar that stays at the window's edge covers what has been scrolled no further than there.
  await callOn(pane, place, TO_THE_MIDDLE)
  const { x, y } = await findCentre(pane, place)
  const cover = await findCover(pane, place, { x, y })
  if (!cover) return { x, y }
  const label = await callOn<Point | undefined>(pane, place, FIND_LABEL)
  if (label) return { x: x + label.x, y: y + label.y }
  const there = `${Math.round(x)} ${Math.round(y)}`
  throw new Error(
    `Nothing was clicked: over the element lies ${cover}. Close that first: "click-at ${there}" would click it, not the element.`,
  )
}

/** A frame with a process of its own only knows places inside itself. */
async function findFrameCorner(pane: Pane, frameId: string): Promise<Point> {
  for (const parent of [undefined, ...pane.frameIds.filter((id) => id !== frameId)]) {
    try {
      const owner = await pane.protocol<{ backendNodeId: number }>('DOM.getFrameOwner', { frameId }, parent)
      const { model } = await pane.protocol<{ model: { content: Quad } }>(
        'DOM.getBoxModel',
        { backendNodeId: owner.backendNodeId },
        parent,
      )
      const [x, y] = model.content
      const corner = parent ? await findFrameCorner(pane, parent) : { x: 0, y: 0 }
      return { x: x! + corner.x, y: y! + corner.y }
    } catch {
      // It stands in another process's page.
    }
  }
  throw new Error(GONE)
}
