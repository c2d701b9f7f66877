import type { ChatContent, ChatMessage } from '../model/chat-types'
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

/** Roughly: four letters make a token, but hardly more than one digit or sign of Chinese. */
export function countTokens(text: string): number {
  const others = text.replace(/[A-Za-z\s]+/g, '').length
  return others + (text.length - others) / 4
}

/** The texts with none longer than needed to keep them all in the room, or than the least length that each has. */
function shortenToFit(passages: { text: string; least: number }[], maxTokens: number) {
  const write = (longest: number) =>
    passages.map(({ text, least }) => shortenText(text, Math.max(longest, least))).join('\n\n')
  let longest = 4 * maxTokens
  let text = write(longest)
  while (countTokens(text) > maxTokens && longest > SHORTEST_PASSAGE) {
    longest = Math.floor(longest / 2)
    text = write(longest)
  }
  return { text, longest }
}

/**
 * A conversation as a text to read. What is longest is shortened first, just as far as the whole needs it. But hardly an
 * earlier summary, since nothing else tells of all that was said before it, nor what the user said, since with one rule
 * left out of it all later figures are wrong, nor the results for which the model waits: it has not seen them yet.
 */
export function writeConversation(messages: ChatMessage[], maxTokens: number): string {
  const share = maxTokens / 3
  const lastAnswer = messages.findLastIndex(({ role }) => role === 'assistant')
  const needed = messages.filter(
    (message, i) => (message.role === 'user' || i > lastAnswer) && !isSummary(message),
  )
  const neededPassages = needed.flatMap(writeMessage).map((text) => ({ text, least: 0 }))
  const longestNeeded = shortenToFit(neededPassages, share).longest
  const passages = messages.flatMap((message) => {
    const least = isSummary(message) ? share : needed.includes(message) ? longestNeeded : 0
    return writeMessage(message).map((text) => ({ text, least }))
  })
  const { text } = shortenToFit(passages, maxTokens)
  const surplus = countTokens(text) / maxTokens
  return surplus <= 1 ? text : shortenText(text, Math.floor(text.length / surplus))
}
