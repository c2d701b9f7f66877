/*
 * Types while listeners in the page check that each key and input event is headed for the intended
 * field, in its intended row. The listeners sit in every view that can be reached from the top
 * one, because a moved focus may send the keys to another frame.
 */
import type { Pane } from '../../../shell/shell-types'
import type { ElementPlace } from './element-refs'
import { READ_ROW } from './row-text'
import type { Row } from './rows'
import { beginWatch, STOP_MISSED, whileWatched } from './watch-input'

/**
 * `wasMissed` comes first, so one stray event stops all later ones too, even if the focus returns:
 * the field never gets a text with a gap in its middle.
 */
const WATCH = `function (row) {
  ${READ_ROW}
  ${STOP_MISSED}
  // Of what lies in closed components, a page only tells the outermost of them.
  let shown = this
  for (let root = this.getRootNode(); root.host; root = root.host.getRootNode())
    if (root.mode === 'closed') shown = root.host
  const isOwn = (target) =>
    (target === shown || (this.isContentEditable && target.contains(shown))) &&
    this.getRootNode().activeElement?.contains(this)
  const listViews = (view) => {
    try {
      return [view.document.defaultView, ...Array.from(view, (_, i) => listViews(view[i])).flat()]
    } catch {
      // Another site's frame.
      return []
    }
  }
  let top = this.ownerDocument.defaultView
  while (top.frameElement) top = top.parent
  return stopMissed(listViews(top), ['keydown', 'beforeinput'], (event, wasMissed) =>
    wasMissed || !isOwn(event.composedPath()[0]) || !isSameRow(row))
}`

/** Whether what is typed came to the field: a page may give the focus to another one, or its row to another thing. */
export function watchTyping(
  pane: Pane,
  place: ElementPlace,
  row: Row | undefined,
  type: () => Promise<void>,
): Promise<boolean> {
  return whileWatched(pane, async () => {
    const end = await beginWatch(pane, place, WATCH, row)
    let isMissed = false
    // The watch ends even if typing fails, and that error still reaches the caller.
    try {
      await type()
    } finally {
      isMissed = await end()
    }
    return !isMissed
  })
}
