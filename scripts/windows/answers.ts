/*
 * Answers one chat request in the place of a model. The last user message is read as an order, a
 * target and a rest. Some orders are answered here, those in TRIAL_ORDERS go on to the trial
 * script, and other texts get a short reply.
 */
import type { ChatRequest, ScriptedAnswer } from '../../tests/model-endpoint/model-endpoint'
import { trialAnswer } from '../../tests/model-endpoint/trial-script'
import type { Random } from '../random'

/** The engine then sums up what was said before it goes on. */
const FULL = { prompt_tokens: 95_000, completion_tokens: 20, total_tokens: 95_020 }
const TRIAL_ORDERS = ['run', 'ask', 'plan', 'label']

/** Does what people say in a trial, and a little more. */
export function answer(random: Random, request: ChatRequest): ScriptedAnswer {
  const delay = random.between(0, 300)
  const said = request.messages.findLast(({ role }) => role === 'user')?.content
  const text = typeof said === 'string' ? said : (said?.map((part) => part.text ?? '').join('\n') ?? '')
  // "tell abc good morning" gives order "tell", target "abc" and rest "good morning"; a text of
  // another form leaves all three empty.
  const [, order = '', target = '', rest = ''] = /^([\w-]+) (\S+) ?(.*)/.exec(text) ?? []
  const call = (name: string, args: Record<string, unknown>): ScriptedAnswer => ({
    delay,
    toolCalls: [{ name: `mcp__session__${name}`, arguments: args }],
  })
  // Only a fresh user message is an order. When a tool's result stands last, the same order would
  // call the tool again.
  if (request.tools && request.messages.at(-1)?.role === 'user') {
    if (order === 'fail') return { status: 400, text: 'Asked to fail' }
    if (order === 'slow') return { delay, text: Array<string>(40).fill('word '), pieceDelay: 100 }
    if (order === 'tell') return call('send_dadud_message', { sessionId: target, message: rest })
    if (order === 'sign-in') return call('source_credential_prompt', { sourceSlug: target, mode: 'bearer' })
    if (!TRIAL_ORDERS.includes(order)) return { delay, text: `All is well, ${target}`, pieceDelay: 30 }
  }
  return { delay, ...(random.chance(0.05) && { usage: FULL }), ...trialAnswer(request) }
}
