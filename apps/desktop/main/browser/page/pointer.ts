/*
 * Sends mouse input to a page, at points counted in pixels from the corner of what is in view.
 * pointAt and dragBetween compare their points with the visible size and fail before any input if
 * one lies outside. press neither checks nor moves, so its caller must have run pointAt for the
 * same point. scroll takes no point and turns the wheel in the middle of the view.
 */
import type { ScrollDirection } from '@lumet/shared/protocol/browser-page'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Pane } from '../../../shell/shell-types'
import type { Point } from './element-box'

const DRAG_STEPS = 8
const DRAG_STEP_MS = 20
const SCROLL_PIXELS = 500
/** In which the page's scripts begin what the click is for, such as going to another page. */
const CLICK_TAKES_MS = 50

/**
 * x and y tell how far the view lies from the page's corner. With y at 800, a point 100 below the
 * top of the view is at 900 in the page.
 */
export async function readViewport(
  pane: Pane,
): Promise<{ width: number; height: number; x: number; y: number }> {
  const { cssVisualViewport: view } = await pane.protocol<{
    cssVisualViewport: { clientWidth: number; clientHeight: number; pageX: number; pageY: number }
  }>('Page.getLayoutMetrics')
  return { width: view.clientWidth, height: view.clientHeight, x: view.pageX, y: view.pageY }
}

/**
 * The far edges are outside: in a width of 800, 799 fits and 800 does not. NaN fails too.
 */
const isInside = ({ x, y }: Point, { width, height }: { width: number; height: number }) =>
  x >= 0 && y >= 0 && x < width && y < height

export const isInView = async (pane: Pane, point: Point): Promise<boolean> =>
  isInside(point, await readViewport(pane))

async function requireInside(pane: Pane, points: Point[]): Promise<void> {
  const view = await readViewport(pane)
  const { width, height } = view
  for (const point of points) {
    const { x, y } = point
    if (!isInside(point, view)) {
      throw new Error(`${x}, ${y} lies outside the page, which is ${width} × ${height} pixels large.`)
    }
  }
}

export async function pointAt(pane: Pane, point: Point): Promise<void> {
  await requireInside(pane, [point])
  await pane.input({ type: 'mouseMoved', ...point })
}

/** Where the pointer is already. */
export async function press(pane: Pane, point: Point): Promise<void> {
  const left = { ...point, button: 'left' as const, clickCount: 1 }
  // What the page moves in between gets no click.
  await Promise.all([
    pane.input({ type: 'mousePressed', ...left, buttons: 1 }),
    pane.input({ type: 'mouseReleased', ...left }),
  ])
  await sleep(CLICK_TAKES_MS)
}

export async function dragBetween(pane: Pane, from: Point, to: Point): Promise<void> {
  await requireInside(pane, [from, to])
  // Moves must carry the pressed button too, or the page sees mere hovering.
  const held = { button: 'left' as const, buttons: 1 }
  await pane.input({ type: 'mouseMoved', ...from })
  await pane.input({ type: 'mousePressed', ...from, ...held, clickCount: 1 })
  for (let step = 1; step <= DRAG_STEPS; step++) {
    // From x 100 to 180, the first step goes to 110 and the eighth exactly to 180.
    const part = step / DRAG_STEPS
    const point = { x: from.x + (to.x - from.x) * part, y: from.y + (to.y - from.y) * part }
    await pane.input({ type: 'mouseMoved', ...point, ...held })
    await sleep(DRAG_STEP_MS)
  }
  await pane.input({ type: 'mouseReleased', ...to, button: 'left', clickCount: 1 })
}

/** As with the wheel, so that it also moves a part of the page that scrolls by itself. */
export async function scroll(pane: Pane, direction: ScrollDirection, pixels = SCROLL_PIXELS): Promise<void> {
  const steps = { up: [0, -1], down: [0, 1], left: [-1, 0], right: [1, 0] }[direction] as number[] | undefined
  if (!steps) throw new Error(`Scroll up, down, left or right, not "${String(direction)}".`)
  // Written this way round so that NaN is refused along with 0 and negative numbers.
  if (!(pixels > 0)) throw new Error('The distance to scroll must be a number of pixels.')
  const { width, height } = await readViewport(pane)
  // Up by 300 gives a deltaY of -300 and leaves deltaX at 0.
  await pane.input({
    type: 'mouseWheel',
    x: width / 2,
    y: height / 2,
    deltaX: steps[0]! * pixels,
    deltaY: steps[1]! * pixels,
  })
}
