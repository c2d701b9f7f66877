import type { Pane } from '../../../shell/shell-types'
import { evaluate } from './evaluate'
import { readHistory } from './navigation'

/** For each pane, whether its page answers a form. */
const isAnswer = new WeakMap<Pane, () => Promise<boolean>>()

export function followForms(pane: Pane): void {
  /** Of the pane's history, to which the user may go back. */
  const answers = new Set<number>()
  let sentBy: unknown
  let isSent = false
  const noteAnswer = async () => {
    const { currentIndex, entries } = await readHistory(pane)
    const { id } = entries[currentIndex]!
    // Once: the user may be on their way back already.
    if (isSent) answers.add(id)
    isSent = false
    return answers.has(id)
  }
  isAnswer.set(pane, noteAnswer)
  pane.onProtocolEvent((method, params, processId) => {
    if (processId) return
    if (method === 'Page.frameRequestedNavigation') {
      if (params.reason === 'formSubmissionPost') sentBy = params.frameId
      else if (params.frameId === sentBy) sentBy = undefined
    } else if (method === 'Page.frameNavigated') {
      const { id, parentId } = params.frame as { id: string; parentId?: string }
      if (parentId) return
      isSent = id === sentBy
      sentBy = undefined
    } else if (method === 'Page.frameStoppedLoading') {
      noteAnswer().catch(() => {
        // Another page comes already.
      })
    }
  })
}

/** Most sites lead on from a form to a page that can be loaded as often as one likes. */
const WAS_LED_ON = `performance.getEntriesByType('navigation')[0]?.redirectCount > 0`

/** Whether to load the page again would send a form again, and with it a booking or a payment. */
export const wouldSendAgain = async (pane: Pane): Promise<boolean> =>
  !!(await isAnswer.get(pane)?.()) && !(await evaluate<boolean>(pane, WAS_LED_ON, { isAct: false }))
