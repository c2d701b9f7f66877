import type { Message } from './message-types'

/** The list itself when no message passes the test, so that a view sees that nothing changed. */
export function changeMessages<T extends readonly Message[]>(
  messages: T,
  test: (message: Message) => boolean,
  change: (message: Message) => Partial<Message>,
): T | Message[] {
  if (!messages.some(test)) return messages
  return messages.map((message) => (test(message) ? { ...message, ...change(message) } : message))
}
