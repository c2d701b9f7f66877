/*
 * Makes poorer copies of a conversation, with a text note where a picture was. The mildest copy
 * comes first, and the given messages are not changed.
 */
import type { ChatMessage } from './chat-types'

const hasPictures = ({ content }: ChatMessage) =>
  Array.isArray(content) && content.some(({ type }) => type === 'image_url')

/**
 * `kept` is compared by identity, so it must be an object out of `messages`.
 */
function leaveOutPictures(messages: ChatMessage[], kept?: ChatMessage): ChatMessage[] {
  const note = kept ? '[An earlier picture, left out here]' : '[A picture, which the endpoint did not take]'
  return messages.map((message) =>
    message !== kept && message.role === 'user' && Array.isArray(message.content)
      ? {
          role: 'user',
          content: message.content.map((part) => (part.type === 'text' ? part.text : note)).join('\n\n'),
        }
      : message,
  )
}

/** What to send in place of a refused conversation: the newest pictures are what the user asks about now. */
export function withFewerPictures(messages: ChatMessage[]): ChatMessage[][] {
  const pictured = messages.filter(hasPictures)
  // Two pictured messages give two copies, one gives one, none an empty list.
  return [
    ...(pictured.length > 1 ? [leaveOutPictures(messages, pictured.at(-1))] : []),
    ...(pictured.length > 0 ? [leaveOutPictures(messages)] : []),
  ]
}
