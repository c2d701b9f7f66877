import { generateMessageId } from './message-ids'
import type { Message } from './message-types'

/** What a conversation says where the user stopped an answer. Stored like this; pages say it in the user's language. */
export const ORVAN_RESPONSE_INTERRUPTED_MESSAGE = 'Response interrupted'

export function buildInterruptionNote(timestamp: number): Message {
  return { id: generateMessageId(), role: 'info', content: ORVAN_RESPONSE_INTERRUPTED_MESSAGE, timestamp }
}

export function isInterruptionNote({ role, content }: Message): boolean {
  return role === 'info' && content === ORVAN_RESPONSE_INTERRUPTED_MESSAGE
}

const ENGINE_DEATH = 'engine_death'

/** For an engine that died while the app ended: nobody needs to hear why. */
export function buildDeathNote(timestamp: number): Message {
  return { ...buildInterruptionNote(timestamp), errorCode: ENGINE_DEATH }
}

/** Also for a message that came just when the engine had died. */
const ENGINE_IS_GONE = /^Orvan ACP process (exited|is not running)/

/** The engine died at work. Of what it was asked and said last, it may have recorded nothing. */
export function isEngineDeath({ role, content, errorCode }: Message): boolean {
  return errorCode === ENGINE_DEATH || (role === 'error' && ENGINE_IS_GONE.test(content))
}

/** Whether what was said stops in the middle of the work: a power cut leaves no note. */
export function lacksEnd(messages: readonly Message[]): boolean {
  const last = messages.findLast(({ role }) => !['info', 'warning', 'status'].includes(role))
  return last?.role === 'tool' || last?.isIntermediate === true
}
