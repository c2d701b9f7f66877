import type { ChatMessage, ChatRequest, ScriptedAnswer } from '../model-endpoint/model-endpoint'

/** Gets all that the model was told, and the results of the tools since the user's last message. */
export type Step = (said: string, results: string[]) => ScriptedAnswer

/** What a user's message must look like, and how the agent then works through it, an answer a step. */
export type Task = [wish: RegExp, steps: Step[]]

export type ToolCall = [name: string, args: Record<string, unknown>]

export function call(text: string, ...calls: ToolCall[]): ScriptedAnswer {
  return { text, pieceDelay: 10, toolCalls: calls.map(([name, args]) => ({ name, arguments: args })) }
}

/** Tools of the warehouse are there once they were looked for. */
export const load = (...tools: string[]): ToolCall => [
  'tool_search',
  { query: `select:${tools.map((tool) => `mcp__tavrel__${tool}`).join(',')}` },
]

export const textOf = ({ content }: ChatMessage): string =>
  typeof content === 'string' ? content : (content ?? []).map((part) => part.text ?? '').join('\n')

/** The next step of the task that the user's last message begins, if it does. */
export function playSteps({ messages }: ChatRequest, tasks: Task[]): ScriptedAnswer | undefined {
  const start = messages.findLastIndex(({ role }) => role === 'user')
  const request = messages[start]
  if (!request) return undefined
  const steps = tasks.find(([wish]) => wish.test(textOf(request).trimStart()))?.[1]
  if (!steps) return undefined
  const since = messages.slice(start + 1)
  const place = since.filter(({ tool_calls }) => tool_calls?.length).length
  const results = since.filter(({ role }) => role === 'tool').map(textOf)
  const said = messages.filter(({ role }) => role === 'system' || role === 'user').map(textOf)
  return steps[place]?.(said.join('\n'), results)
}
