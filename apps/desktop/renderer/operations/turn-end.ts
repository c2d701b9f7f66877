import { cutText } from '@lumet/core/cut-text'
import { withoutBoldMarks } from '@lumet/core/without-bold-marks'
import type { Message } from '@lumet/shared/sessions/message-types'
import { findLastFinalMessage } from '@/atoms/session-meta'

/** More is read by nobody in passing. */
const MAX_CHARS = 300

/** How the last turn ended, for those who don't look at the chat: its answer or its error, without Markdown. */
export function readTurnEnd(messages: readonly Message[]): { text: string; hasFailed: boolean } {
  // What was said before is no news: the turn may have failed, or ended without a word.
  const asked = messages.findLastIndex(({ role, isQueued }) => role === 'user' && !isQueued)
  const turn = messages.slice(asked + 1)
  const failure = turn.at(-1)?.role === 'error' ? turn.at(-1) : undefined
  const text = stripMarkdown((failure ?? findLastFinalMessage(turn))?.content ?? '')
  return { text: cutText(text, MAX_CHARS), hasFailed: failure !== undefined }
}

function stripMarkdown(text: string): string {
  return (
    withoutBoldMarks(cutText(text, 10 * MAX_CHARS))
      // Code, the data of charts, and the line below a table's head.
      .replace(/^ *```.*\n[^]*?(^ *```|(?![^]))/gm, ' ')
      .replace(/^ *\|[-:| ]+$/gm, '')
      .replace(/!?\[([^\]]*)\]\([^)]*\)/g, '$1')
      // A line may begin with a day or a rank: "3. März".
      .replace(/^\s*(#{1,6}|>|[-*+])\s+/gm, '')
      .replace(/(__|~~|`)/g, '')
      .replace(/[\s|]+/g, ' ')
      .trim()
  )
}
