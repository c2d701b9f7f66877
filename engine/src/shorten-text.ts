import { cutText, wholeCharacters } from '@lumet/core/cut-text'
import { shortenRows } from './shorten-rows'

/** What a model can take of one tool's result. */
export const MAX_RESULT_LENGTH = 30_000

/** Of a tool that the app serves, which keeps what is longer in a file. */
export const MAX_APP_RESULT_LENGTH = 60_000

const endOfText = (text: string, length: number) => text.slice(wholeCharacters(text, text.length - length))

function cutNotice(count: number): string {
  return `\n\n[... ${count} characters left out ...]\n\n`
}

export const CUT_NOTICE = /^\[\.\.\. \d+ characters left out \.\.\.\]$/

/** Keeps whole records of a list; of any other text its beginning and end, where commands say what they do and how it went. */
export function shortenText(text: string, maxLength = MAX_RESULT_LENGTH): string {
  if (text.length <= maxLength) return text
  const rows = shortenRows(text, maxLength)
  if (rows) return rows
  const half = Math.floor(maxLength / 2)
  return cutText(text, half) + cutNotice(text.length - 2 * half) + endOfText(text, half)
}

/** For what stands in each prompt: of a longer file its beginning, and where the model finds the rest. */
export function shortenFile(text: string, path: string): string {
  if (text.length <= MAX_RESULT_LENGTH) return text
  return `${cutText(text, MAX_RESULT_LENGTH)}\n\n[... The rest is left out here; read it in ${path} when your task may need it ...]`
}

/** For what is said beside an output. Cut once more, a result would tell of the second cut only. */
const ROOM_FOR_REMARKS = 200

/** Gathers the output of a program that may print without end, in bounded memory. */
export function createOutputCollector(maxLength = MAX_RESULT_LENGTH - ROOM_FOR_REMARKS) {
  const half = Math.floor(maxLength / 2)
  let head = ''
  let tail = ''
  let leftOut = 0
  return {
    add(text: string) {
      const room = half - head.length
      head += text.slice(0, room)
      tail += text.slice(Math.max(room, 0))
      // Cut only now and then: each cut copies the text.
      if (tail.length > 4 * half) {
        leftOut += tail.length - half
        tail = tail.slice(-half)
      }
    },
    text() {
      const cut = leftOut + Math.max(tail.length - half, 0)
      return cut === 0
        ? head + tail
        : head.replace(/[\uD800-\uDBFF]$/, '') + cutNotice(cut) + endOfText(tail, half)
    },
  }
}
