import { setTimeout as sleep } from 'node:timers/promises'
import type { Pane } from '../../../shell/shell-types'
import type { ElementPlace } from './element-refs'
import { callOn, GONE } from './elements'

export interface Point {
  x: number
  y: number
}

/** The corners of a shape, as x and y in turn. */
type Quad = number[]

export const HIDDEN = 'The element is not visible.'

async function scrollTo(pane: Pane, { nodeId: backendNodeId, frameId }: ElementPlace): Promise<void> {
  await pane.protocol('DOM.scrollIntoViewIfNeeded', { backendNodeId }, frameId).catch((error: Error) => {
    throw new Error(/layout|visible/i.test(error.message) ? HIDDEN : GONE)
  })
}

type Box = Point & { width: number; height: number }

/** Also of what is turned or mirrored, whose first corner is not the upper left one. */
function surround(quad: Quad): Box {
  const [xs, ys] = [quad.filter((_, i) => i % 2 === 0), quad.filter((_, i) => i % 2 === 1)]
  const [x, y] = [Math.min(...xs), Math.min(...ys)]
  return { x, y, width: Math.max(...xs) - x, height: Math.max(...ys) - y }
}

/** By which the pages around the element's frame enlarge it: the browser leaves that out. */
const READ_ZOOM = `function () {
  let zoom = 1
  for (let view = this.ownerDocument?.defaultView; view?.frameElement; view = view.parent) zoom *= view.frameElement.currentCSSZoom ?? 1
  return zoom
}`

/** Its corner in the pane, and how much larger than by itself it is shown. */
type FramePlace = Point & { scale: number }
const PAGE: FramePlace = { x: 0, y: 0, scale: 1 }
const placeIn = (frame: FramePlace, { x, y }: Point): Point => ({
  x: frame.x + x * frame.scale,
  y: frame.y + y * frame.scale,
})

async function readBox(pane: Pane, place: ElementPlace): Promise<Box> {
  const { nodeId: backendNodeId, frameId } = place
  const [{ quads }, zoom] = await Promise.all([
    pane.protocol<{ quads: Quad[] }>('DOM.getContentQuads', { backendNodeId }, frameId),
    callOn<number>(pane, place, READ_ZOOM),
  ])
  const boxes = quads.map((quad) => surround(quad.map((each) => each * zoom)))
  const find = (size: number) => boxes.find(({ width, height }) => width >= size && height >= size)
  // A label may begin with a dot that only screen readers find.
  const box = find(2) ?? find(1)
  if (!box) throw new Error(HIDDEN)
  const frame = frameId ? await findFrame(pane, frameId) : PAGE
  const { width, height } = box
  return { ...placeIn(frame, box), width: width * frame.scale, height: height * frame.scale }
}

/** Where the element lies in the pane, once it is scrolled there. */
export async function findBox(pane: Pane, place: ElementPlace): Promise<Box> {
  await scrollTo(pane, place)
  return readBox(pane, place)
}

export async function findCentre(pane: Pane, place: ElementPlace): Promise<Point> {
  const { x, y, width, height } = await findBox(pane, place)
  return { x: x + width / 2, y: y + height / 2 }
}

const STILL_LOOKS = 3
const LOOK_MS = 20
/** Some things never come to rest. */
const MOVES_MS = 1500

/**
 * Scrolls to the element, and waits until it stands still: pages show more above it once they are scrolled there, and
 * what has just been opened may still slide in.
 */
export async function bringToRest(pane: Pane, place: ElementPlace): Promise<void> {
  await scrollTo(pane, place)
  const end = Date.now() + MOVES_MS
  let last = ''
  for (let looks = 0; looks < STILL_LOOKS && Date.now() < end; looks++) {
    await sleep(LOOK_MS)
    const { x, y, width, height } = await readBox(pane, place)
    const now = `${Math.round(x + width / 2)} ${Math.round(y + height / 2)}`
    if (now !== last) looks = 0
    last = now
  }
}

/** A frame with a process of its own only knows places inside itself. */
async function findFrame(pane: Pane, frameId: string): Promise<FramePlace> {
  for (const parent of [undefined, ...pane.frameIds.filter((id) => id !== frameId)]) {
    try {
      const owner = await pane.protocol<{ backendNodeId: number }>('DOM.getFrameOwner', { frameId }, parent)
      const { model } = await pane.protocol<{ model: { content: Quad } }>(
        'DOM.getBoxModel',
        { backendNodeId: owner.backendNodeId },
        parent,
      )
      const { x, y, width } = surround(model.content)
      const { result } = await pane.protocol<{ result: { value: number } }>(
        'Runtime.evaluate',
        { expression: 'innerWidth' },
        frameId,
      )
      const outer = parent ? await findFrame(pane, parent) : PAGE
      return { ...placeIn(outer, { x, y }), scale: (outer.scale * width) / result.value }
    } catch {
      // It stands in another process's page.
    }
  }
  throw new Error(GONE)
}
