import { cutText } from '@lumet/core/cut-text'
import { waitAtMost } from '@lumet/core/time-limit'
import type { Pane } from '../../../shell/shell-types'
import type { ElementPlace, ElementRefs } from './element-refs'
import { readField } from './form-fields'
import type { PageJournal } from './journal'
import { noteFilled } from './rows'

/** Whatever was done in the page waits for it. */
const READ_LIMIT_MS = 1000
const MAX_SHOWN = 200

/** Many fields write their text anew, or take it back, only once the focus leaves them: the agent is told so. */
export function followTypedText(refs: ElementRefs, journal: PageJournal) {
  let last: { ref: string; text: string } | undefined

  const note = (place: ElementPlace, text: string): void => {
    noteFilled([...refs.toldPages(), refs.pictured], place, text)
    last = { ref: refs.name(place), text }
  }
  /** Reads the field in which the agent typed last. */
  const check = async (pane: Pane): Promise<void> => {
    if (!last) return
    const { ref, text } = last
    const place = refs.look(ref)
    const field = place && (await waitAtMost(readField(pane, place), READ_LIMIT_MS))
    if (!field || field.value === text || refs.look(ref) !== place) return
    note(place, field.value)
    if (!field.isLeft) return
    const [now, before] = [field.value, text].map((each) => JSON.stringify(cutText(each, MAX_SHOWN)))
    // Names and tags leave their field once they stand beside it.
    const advice = field.value ? '' : ' Look where it stands before you type it again.'
    journal.write('field', `${ref} holds ${now} now, no longer ${before}.${advice}`)
  }
  return {
    check,
    /** The agent has typed into a field, which took the focus from the one before. */
    async noteTyped(pane: Pane, place: ElementPlace, text: string): Promise<void> {
      if (last?.ref !== refs.name(place)) await check(pane)
      note(place, text)
    },
    forget(): void {
      last = undefined
    },
  }
}
