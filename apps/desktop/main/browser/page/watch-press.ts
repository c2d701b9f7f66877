import type { Pane } from '../../../shell/shell-types'
import { CLICK_RULES } from './click-rules'
import type { ElementPlace } from './element-refs'
import { findFrameOwner } from './elements'
import { READ_ROW } from './row-text'
import type { Row } from './rows'
import { beginWatch, STOP_MISSED, whileWatched } from './watch-input'

const WATCH = `function (row) {
  ${CLICK_RULES}
  ${READ_ROW}
  ${STOP_MISSED}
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
  const views = [this.ownerDocument.defaultView]
  while (views[0].frameElement) views.unshift(views[0].parent)
  return stopMissed(views, ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click'], (event, wasMissed) =>
    event.type === 'pointerdown' ? !isReached(event) || !isSameRow(row) : wasMissed)
}`

/**
 * Whether a press came to the element. A page may move or change anything between the last look at it and the press, so
 * only the page can tell, at that moment.
 */
export function watchPress(
  pane: Pane,
  place: ElementPlace,
  row: Row | undefined,
  act: () => Promise<void>,
): Promise<boolean> {
  const { frameId } = place
  return whileWatched(pane, async () => {
    // What covers a frame with a process of its own gets the press in the page around it.
    const owner = frameId && (await findFrameOwner(pane, frameId))
    const watches: (() => Promise<boolean>)[] = []
    let areMissed: boolean[] = []
    try {
      watches.push(await beginWatch(pane, place, WATCH, row))
      if (owner) watches.push(await beginWatch(pane, owner, WATCH))
      await act()
    } finally {
      areMissed = await Promise.all(watches.map((end) => end()))
    }
    return !areMissed.includes(true)
  })
}
