/*
 * Small checks that read a stop or a failure from a text, a status or the messages so far.
 */
import { isInterruptionNote } from '../../../sessions/interruption-note'
import type { Message } from '../../../sessions/message-types'
import { USER_INTERRUPT_TEXT } from '../../engine-transcript'

export function isUserInterruptText(text: unknown): boolean {
  return typeof text === 'string' && text.trim() === USER_INTERRUPT_TEXT
}

export function isUserInterruptStatus(status: unknown): boolean {
  return status === 'cancelled'
}

export function isToolFailureStatus(status: unknown): boolean {
  return status === 'failed' || status === 'error'
}

/** Several records of one turn tell of the same stop. */
export function isInterruptionTold(messages: Message[]): boolean {
  // A user message after the last note starts afresh, so the result is false, as it is when
  // neither is found.
  const last = messages.findLast((message) => message.role === 'user' || isInterruptionNote(message))
  return last?.role === 'info'
}
