import type { Pane } from '../../../shell/shell-types'
import type { ElementPlace, ElementRefs } from './element-refs'
import { bringToRest } from './element-box'
import { PAGE_CHANGED, readOther } from './row-text'
import { findToldRow, showRow, type Row } from './rows'

const MAX_TRIES = 5

/**
 * Does something to the element that the agent was told of, if it is still that: lists that draw their rows anew keep the
 * elements, and the "Delete" of one row may be that of another now. `act` fails with `PAGE_CHANGED` where another look may help.
 */
export async function actOnElement<Result>(
  pane: Pane,
  refs: ElementRefs,
  ref: string,
  requireTurn: () => void,
  act: (place: ElementPlace, row?: Row) => Promise<Result>,
): Promise<Result> {
  const place = refs.find(ref)
  const name = refs.name(place)
  const row = findToldRow(refs, name)
  for (let tries = 1; ; tries++) {
    // Lists that draw no more than what is seen change what their rows show as they are scrolled.
    await bringToRest(pane, place).catch(() => {
      // What can't be seen may still take a file or a choice.
    })
    const now = row && (await readOther(pane, place, row))
    requireTurn()
    if (row && typeof now === 'string') {
      refs.tellRow(name, { ...row, text: now, exactness: row.later ?? row.exactness })
      throw new Error(
        `Nothing was done: the page has changed, and at ${name} it now says "${showRow(now)}". If you mean that, do it again; else take a new snapshot.`,
      )
    }
    try {
      return await act(place, row)
    } catch (error) {
      if (!(error instanceof Error) || error.message !== PAGE_CHANGED || tries === MAX_TRIES) throw error
    }
  }
}
