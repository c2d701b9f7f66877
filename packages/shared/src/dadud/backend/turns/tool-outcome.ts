import { USER_INTERRUPT_TEXT } from '../../engine-transcript'

/** Shown once in a history, however often the user stopped a turn. */
export const ORVAN_RESPONSE_INTERRUPTED_MESSAGE = 'Response interrupted'

export function isUserInterruptText(text: unknown): boolean {
  return typeof text === 'string' && text.trim() === USER_INTERRUPT_TEXT
}

export function isUserInterruptStatus(status: unknown): boolean {
  return status === 'cancelled'
}

export function isToolFailureStatus(status: unknown): boolean {
  return status === 'failed' || status === 'error'
}
