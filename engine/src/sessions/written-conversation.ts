import type { ChatContent, ChatMessage } from '../model/model-client'
import { shortenText } from '../shorten-text'
import { isSummary } from './chat-messages'

const SHORTEST_PASSAGE = 300

const textOf = (content: ChatContent | null) =>
  typeof content === 'string'
    ? content
    : (content ?? []).map((part) => (part.type === 'text' ? part.text : '[A picture]')).join('\n')

function writeMessage(message: ChatMessage): string[] {
  if (message.role === 'tool') return [`Result: ${message.content}`]
  if (message.role !== 'assistant') return [`User: ${textOf(message.content)}`]
  return [
    ...(message.content ? [`Assistant: ${message.content}`] : []),
    ...(message.tool_calls ?? []).map((call) => `Call: ${call.function.name} ${call.function.arguments}`),
  ]
}

/**
 * A conversation as a text to read. What is longest is shortened first, just as far as the whole needs it, but hardly an
 * earlier summary: nothing else tells of all that was said before it.
 */
export function writeConversation(messages: ChatMessage[], maxLength: number): string {
  const passages = messages.flatMap((message) => {
    const least = isSummary(message) ? maxLength / 3 : 0
    return writeMessage(message).map((text) => ({ text, least }))
  })
  const write = (longest: number) =>
    passages.map(({ text, least }) => shortenText(text, Math.max(longest, least))).join('\n\n')
  let longest = maxLength
  while (write(longest).length > maxLength && longest > SHORTEST_PASSAGE) longest = Math.floor(longest / 2)
  return shortenText(write(longest), maxLength)
}
