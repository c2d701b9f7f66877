import type { Pane } from '../../../shell/shell-types'
import type { ElementPlace, ElementRefs } from './element-refs'
import { bringToRest } from './element-box'
import { PAGE_CHANGED, readRow } from './row-text'
import { readElements, readName } from './snapshot'
import { findOther, isCalledSo } from './told-elements'

const MAX_TRIES = 5

/**
 * Does something to the element that the agent was told of, once it is sure to be still that. While the page changes just
 * then, it looks again. The last time `act` gets no row to hold on to: where rows change all the time, the agent could do
 * nothing otherwise.
 */
export async function actOnElement<Result>(
  pane: Pane,
  refs: ElementRefs,
  ref: string,
  requireTurn: () => void,
  act: (place: ElementPlace, row?: string) => Promise<Result>,
): Promise<Result> {
  for (let tries = 1; ; tries++) {
    const place = refs.find(ref)
    const row = tries < MAX_TRIES ? await readRow(pane, place) : undefined
    const other = await findOtherNow(pane, refs, place)
    requireTurn()
    if (other) {
      const name = refs.name(place)
      // Where a page never rests, the agent could do nothing otherwise.
      refs.told.delete(name)
      throw new Error(
        `Nothing was done: the page has changed, and ${name} is now ${other}. If you mean that, do it again; else take a new snapshot.`,
      )
    }
    try {
      return await act(place, row)
    } catch (error) {
      if (!(error instanceof Error) || error.message !== PAGE_CHANGED) throw error
    }
  }
}

/** Lists that draw their rows anew keep the elements: the "Delete" of one row may be that of another now. */
async function findOtherNow(pane: Pane, refs: ElementRefs, place: ElementPlace): Promise<string | undefined> {
  // Lists that draw no more than what is seen change what their rows show as they are scrolled.
  await bringToRest(pane, place).catch(() => {
    // What can't be seen may still take a file or a choice.
  })
  const ref = refs.name(place)
  const told = refs.told.get(ref)
  if (!told) return undefined
  // A large page takes a second to read.
  const isAlone = told.row.length === 0 && !told.question
  if (isAlone && isCalledSo(told, await readName(pane, place))) return undefined
  return findOther(told, await readElements(pane, refs), ref)
}
