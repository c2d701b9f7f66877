import type { Pane } from '../../../shell/shell-types'
import { findClickPoint, findFreePoint } from './click-point'
import type { ElementPlace } from './element-refs'
import { findBox, type Point } from './element-box'
import { callOn } from './elements'
import { pointAt, press } from './pointer'
import { PAGE_CHANGED } from './row-text'
import type { Row } from './rows'
import { watchPress } from './watch-press'

/** How far from the element's middle a click reaches itself, and no button that lies in it. */
const FIND_OWN = `function (isPointedAt) {
  const isShown = (control) => isPointedAt || !control.matches('a, button, [role=button]') || control.checkVisibility({ opacityProperty: true })
  const { x, y, width, height } = this.getBoundingClientRect()
  const isOwn = ([right, down]) => {
    const found = this.getRootNode().elementFromPoint?.(x + width * (0.5 + right), y + height * (0.5 + down))
    const control = found?.closest('a, button, input, select, textarea, [role=button]')
    return this.contains(found) && (!control || control.contains(this) || !isShown(control))
  }
  return [[0, 0], [-0.45, -0.45], [0.45, -0.45], [-0.45, 0.45], [0.45, 0.45]].find(isOwn)
}`

/** In parts of its size. Nothing where all of the element belongs to others in it. */
const findOwnPart = (pane: Pane, place: ElementPlace, isPointedAt: boolean) =>
  callOn<[number, number] | undefined>(pane, place, FIND_OWN, isPointedAt).catch(() => undefined)

const isMiddle = (part: number[]) => part.every((way) => way === 0)

/** From a point in the element's middle to one where no button in it gets the click. */
async function avoidButtons(pane: Pane, place: ElementPlace, middle: Point): Promise<Point> {
  const part = await findOwnPart(pane, place, true)
  if (!part || isMiddle(part)) return middle
  const { width, height } = await findBox(pane, place)
  return { x: middle.x + part[0] * width, y: middle.y + part[1] * height }
}

/** Those that have no button in their middle, unless the pointer is there: pictures and files often show theirs then. */
const ownMiddles = new WeakSet<ElementPlace>()

export async function clickElement(
  pane: Pane,
  place: ElementPlace,
  row: Row | undefined,
  requireTurn: () => void,
): Promise<void> {
  const middle = await findFreePoint(pane, place)
  const part = await findOwnPart(pane, place, false)
  if (part && isMiddle(part)) ownMiddles.add(place)
  const isPressed = await watchPress(pane, place, row, async () => {
    requireTurn()
    await pointAt(pane, middle)
    const point = ownMiddles.has(place) ? await avoidButtons(pane, place, middle) : middle
    requireTurn()
    await press(pane, point)
  })
  if (isPressed) return
  // A menu may have opened over the element once it was pointed at.
  await findClickPoint(pane, place)
  throw new Error(PAGE_CHANGED)
}
