import type { Pane } from '../../../shell/shell-types'
import type { Point } from './element-box'
import type { ElementRefs } from './element-refs'
import { readViewport } from './pointer'
import { readOther } from './row-text'
import { findControl, findRow, showRow } from './rows'

/**
 * Fails where another thing lies by now than in the picture by which the agent knows the place. Whoever is told so and does
 * the same again means what is there.
 */
export async function requirePictured(pane: Pane, refs: ElementRefs, point: Point): Promise<void> {
  const { pictured } = refs
  const copies = pictured?.documents.get(undefined)?.()
  if (!pictured || !copies) return
  const nodeId = await findNodeAt(pane, point)
  if (nodeId === undefined) return
  const fail = (now: string) => {
    refs.pictured = undefined
    throw new Error(
      `Nothing was done: the page has changed since your last screenshot, and ${now} now at ${point.x}, ${point.y}. If you mean that, do it again; else take a new one.`,
    )
  }
  const copy = copies.find(({ places }) => places.has(nodeId))
  const node = copy?.places.get(nodeId)
  if (!copy || node === undefined) return fail('another thing is')
  // In frames, places count from the frame's own corner.
  const box = copy === copies[0] ? copy.boxes.get(node) : undefined
  if (box && !isIn(box, point)) return fail('another thing is')
  const ref = findControl(pictured, refs, copy, node)
  const row = ref && findRow(pictured, refs, ref)
  const now = row && (await readOther(pane, refs.find(ref), row))
  if (typeof now === 'string') fail(`"${showRow(now)}" is`)
}

/** Places are whole pixels. */
const isIn = ([left, top, width, height]: number[], { x, y }: Point): boolean =>
  Math.abs(x - left! - width! / 2) <= width! / 2 + 1 && Math.abs(y - top! - height! / 2) <= height! / 2 + 1

async function findNodeAt(pane: Pane, point: Point): Promise<number | undefined> {
  const { x, y } = await readViewport(pane)
  const place = { x: Math.round(point.x + x), y: Math.round(point.y + y) }
  const found = pane.protocol<{ backendNodeId: number }>('DOM.getNodeForLocation', place)
  return found.then(
    ({ backendNodeId }) => backendNodeId,
    () => undefined,
  )
}
