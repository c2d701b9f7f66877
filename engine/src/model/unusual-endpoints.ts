import { createHash } from 'node:crypto'
import type { ChatContent, ChatMessage, ChatToolCall } from './chat-types'

/** In what endpoints differ, by the words of those that refuse what suits the others. */
const DIFFERENCES = {
  wantsThoughts: /reasoning_content/,
  wantsSignatures: /thought_signature/,
  givesNoCounts: /stream_options/,
  // Of another model's calls, with which the conversation began.
  wantsShortIds: /tool_calls\[\d+\]\.id|tool call id|tool_use\.id/i,
  // Where a turn was stopped or failed, two messages of the user meet.
  wantsTurns: /roles must alternate/i,
}
type Difference = keyof typeof DIFFERENCES

const known = new Set<string>()

export const isUnusual = (modelId: string, difference: Difference) => known.has(`${difference} ${modelId}`)

/** True when the endpoint may take the same request in another form. */
export function learnFromRefusal(modelId: string, refusal: string): boolean {
  const found = Object.entries(DIFFERENCES).find(([, words]) => words.test(refusal))
  if (!found) return false
  const key = `${found[0]} ${modelId}`
  // There may be another endpoint behind the name by now.
  if (!known.delete(key)) known.add(key)
  return true
}

function joinUserMessages(messages: ChatMessage[]): ChatMessage[] {
  const joined: ChatMessage[] = []
  const partsOf = (content: ChatContent) =>
    typeof content === 'string' ? [{ type: 'text' as const, text: content }] : content
  for (const message of messages) {
    const last = joined.at(-1)
    if (message.role !== 'user' || last?.role !== 'user') joined.push(message)
    else {
      const [before, after] = [last.content, message.content]
      const areTexts = typeof before === 'string' && typeof after === 'string'
      const content = areTexts ? `${before}\n\n${after}` : [...partsOf(before), ...partsOf(after)]
      joined[joined.length - 1] = { role: 'user', content }
    }
  }
  return joined
}

/** What such endpoints take where another model made the calls; of several at once, the first bears it. */
const SIGNATURE_OF_OTHERS = { google: { thought_signature: 'skip_thought_signature_validator' } }

function signCalls(calls: ChatToolCall[]): ChatToolCall[] {
  if (calls.some(({ extra_content: signature }) => signature !== undefined)) return calls
  return calls.map((call, index) => (index === 0 ? { ...call, extra_content: SIGNATURE_OF_OTHERS } : call))
}

/** As the model's endpoint wants to read them. */
export function fitMessages(messages: ChatMessage[], modelId: string): ChatMessage[] {
  const is = (difference: Difference) => isUnusual(modelId, difference)
  const fitId = (id: string) =>
    is('wantsShortIds') ? createHash('sha256').update(id).digest('hex').slice(0, 9) : id
  return (is('wantsTurns') ? joinUserMessages(messages) : messages).map((message) => {
    if (message.role === 'tool') return { ...message, tool_call_id: fitId(message.tool_call_id) }
    if (message.role !== 'assistant') return message
    const { reasoning_content: thoughts, tool_calls: calls, ...rest } = message
    return {
      ...rest,
      // Neither may be empty then.
      ...(is('wantsThoughts') && { content: rest.content ?? '', reasoning_content: thoughts || ' ' }),
      ...(calls && {
        tool_calls: signCalls(calls).map(({ extra_content: signature, ...call }) => ({
          ...call,
          id: fitId(call.id),
          ...(is('wantsSignatures') && signature !== undefined && { extra_content: signature }),
        })),
      }),
    }
  })
}
