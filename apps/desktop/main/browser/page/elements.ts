/*
 * Turns an element's place into a live handle in the page and runs functions on it through the
 * pane's protocol. A place holds just numbers and a frame id, so callOn and findFrom first resolve
 * it to an object id and then call the source on that object. callOn brings back a plain value,
 * while findFrom brings back another element as a new place. The frame id goes along with each
 * step, since a node id counts only in the process that gave it.
 */
import type { Pane } from '../../../shell/shell-types'
import type { ElementPlace } from './element-refs'

export const GONE = 'The element is not on the page any more. Take a new snapshot.'

export async function resolveElement(pane: Pane, { nodeId, frameId }: ElementPlace): Promise<string> {
  const { object } = await pane
    .protocol<{ object: { objectId: string } }>('DOM.resolveNode', { backendNodeId: nodeId }, frameId)
    .catch(() => {
      // Whatever the reason for the failure, callers get this one message.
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
  // A throw inside the page's function still comes as a normal answer, so without this check it
  // would pass for an undefined value.
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? 'The page has failed.')
  return result.value
}

/** Of a frame with a process of its own: the element in the page. */
export const findFrameOwner = (pane: Pane, frameId: string): Promise<ElementPlace | undefined> =>
  pane.protocol<{ backendNodeId: number }>('DOM.getFrameOwner', { frameId }).then(
    ({ backendNodeId }) => ({ nodeId: backendNodeId }),
    () => undefined,
  )

interface Found {
  result: { objectId?: string }
}

async function toPlace(
  pane: Pane,
  { objectId }: Found['result'],
  frameId?: string,
): Promise<ElementPlace | undefined> {
  // A function that gives null has no object id, and that means "nothing found" here, not a
  // failure.
  if (!objectId) return undefined
  const { node } = await pane.protocol<{ node: { backendNodeId: number } }>(
    'DOM.describeNode',
    { objectId },
    frameId,
  )
  return { nodeId: node.backendNodeId, frameId }
}

/** Where the keys go, unless that is in a frame. */
export async function findFocused(pane: Pane): Promise<ElementPlace | undefined> {
  const { result } = await pane.protocol<Found>('Runtime.evaluate', { expression: 'document.activeElement' })
  return toPlace(pane, result)
}

/** The element that a function gives, which is called in the same way. */
export async function findFrom(
  pane: Pane,
  place: ElementPlace,
  source: string,
): Promise<ElementPlace | undefined> {
  const { frameId } = place
  const objectId = await resolveElement(pane, place)
  // The result is not asked for by value: an element must stay an object in the page for its node
  // id to be read.
  const { result } = await pane.protocol<Found>(
    'Runtime.callFunctionOn',
    { objectId, functionDeclaration: source },
    frameId,
  )
  return toPlace(pane, result, frameId)
}
