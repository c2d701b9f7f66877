import { generateMessageIDV2 } from 'baileys'
import { createHash } from 'node:crypto'

const MARK_LENGTH = 6

function mark(id: string): string {
  const start = id.slice(0, -MARK_LENGTH)
  return (
    start + createHash('sha256').update(`lumet ${start}`).digest('hex').slice(0, MARK_LENGTH).toUpperCase()
  )
}

/** An id by which every program of the app knows what the app has sent, also one that is linked for another workspace. */
export function createMessageId(userId: string | undefined): string {
  return mark(generateMessageIDV2(userId))
}

export function isFromApp(id: string): boolean {
  return mark(id) === id
}
