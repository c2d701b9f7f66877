import type { Pane } from '../../../shell/shell-types'
import type { ElementPlace } from './element-refs'

export interface Point {
  x: number
  y: number
}

/** The corners of a shape, as x and y in turn. */
type Quad = number[]

export const HIDDEN = 'The element is not visible.'
const GONE = 'The element is not on the page any more. Take a new snapshot.'

async function resolveElement(pane: Pane, { nodeId, frameId }: ElementPlace): Promise<string> {
  const { object } = await pane
    .protocol<{ object: { objectId: string } }>('DOM.resolveNode', { backendNodeId: nodeId }, frameId)
    .catch(() => {
      throw new Error(GONE)
    })
  return object.objectId
}

/** Calls a function, given as its source, with the element as `this`. */
export async function callOn<Result>(
  pane: Pane,
  place: ElementPlace,
  source: string,
  ...args: unknown[]
): Promise<Result> {
  const objectId = await resolveElement(pane, place)
  const { result, exceptionDetails } = await pane.protocol<{
    result: { value: Result }
    exceptionDetails?: { exception?: { description?: string } }
  }>(
    'Runtime.callFunctionOn',
    {
      objectId,
      functionDeclaration: source,
      arguments: args.map((value) => ({ value })),
      returnByValue: true,
      awaitPromise: true,
      userGesture: true,
    },
    place.frameId,
  )
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? 'The page has failed.')
  return result.value
}

/** The element that a function gives, which is called in the same way. */
export async function findFrom(
  pane: Pane,
  place: ElementPlace,
  source: string,
): Promise<ElementPlace | undefined> {
  const { frameId } = place
  const objectId = await resolveElement(pane, place)
  const { result } = await pane.protocol<{ result: { objectId?: string } }>(
    'Runtime.callFunctionOn',
    { objectId, functionDeclaration: source },
    frameId,
  )
  if (!result.objectId) return undefined
  const { node } = await pane.protocol<{ node: { backendNodeId: number } }>(
    'DOM.describeNode',
    { objectId: result.objectId },
    frameId,
  )
  return { nodeId: node.backendNodeId, frameId }
}

/** Where the element lies in the pane, once it is scrolled there. */
export async function findBox(
  pane: Pane,
  place: ElementPlace,
): Promise<Point & { width: number; height: number }> {
  const { nodeId: backendNodeId, frameId } = place
  await pane.protocol('DOM.scrollIntoViewIfNeeded', { backendNodeId }, frameId).catch((error: Error) => {
    throw new Error(/layout|visible/i.test(error.message) ? HIDDEN : GONE)
  })
  const { quads } = await pane.protocol<{ quads: Quad[] }>('DOM.getContentQuads', { backendNodeId }, frameId)
  const quad = quads.find((each) => each[4]! - each[0]! >= 1 && each[5]! - each[1]! >= 1)
  if (!quad) throw new Error(HIDDEN)
  const [xs, ys] = [quad.filter((_, i) => i % 2 === 0), quad.filter((_, i) => i % 2 === 1)]
  const corner = frameId ? await findFrameCorner(pane, frameId) : { x: 0, y: 0 }
  const [x, y] = [Math.min(...xs), Math.min(...ys)]
  return { x: x + corner.x, y: y + corner.y, width: Math.max(...xs) - x, height: Math.max(...ys) - y }
}

export async function findCentre(pane: Pane, place: ElementPlace): Promise<Point> {
  const { x, y, width, height } = await findBox(pane, place)
  return { x: x + width / 2, y: y + height / 2 }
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
