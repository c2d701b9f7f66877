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

/** A label passes its click on to the field. */
const FIND_COVER = `function () {
  const box = [...this.getClientRects()].find(({ width, height }) => width >= 1 && height >= 1)
  if (!box) return undefined
  const { x, y, width, height } = box
  const find = () => this.getRootNode().elementFromPoint?.(x + width / 2, y + height / 2)
  let top = find()
  // A list of suggestions goes once somebody clicks beside it.
  if (top?.localName === 'pane-picker') {
    top.remove()
    top = find()
  }
  if (!top || this.contains(top) || top.contains(this) || top.closest('label')?.control === this) return undefined
  const text = (top.innerText ?? '').trim().replace(/\\s+/g, ' ').slice(0, 80)
  return top.localName + (top.id && '#' + top.id) + (text && ' "' + text + '"')
}`

/** What would get a click on the middle of the element in its place, such as a question about cookies. */
export async function findCover(pane: Pane, place: ElementPlace): Promise<string | undefined> {
  return callOn<string | undefined>(pane, place, FIND_COVER)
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
