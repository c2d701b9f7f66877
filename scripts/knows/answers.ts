/*
 * Turns the newest message of a chat request into a scripted model reply, with delays and outcomes
 * drawn from the given random source. After a tool result it submits a plan just written, looks
 * again, refuses or closes with a sentence; after a user's message, the first order word in it
 * picks the reply. Fresh marks go into texts and calls, so that they can be found again in later
 * requests.
 */
import type { ChatRequest, ScriptedAnswer } from '../../tests/model-endpoint/model-endpoint'
import type { Random } from '../random'
import { textOf, withoutAsides } from './marks'

/** Far more than the model's context has room for. */
const FULL = { prompt_tokens: 95_000, completion_tokens: 20, total_tokens: 95_020 }

/** Does what people ask for, in texts of which each has a mark. */
export function answer(
  random: Random,
  makeMark: (kind: string) => string,
  { messages }: ChatRequest,
): ScriptedAnswer {
  const last = messages.at(-1)!
  const text = textOf(last)
  const delay = random.between(0, random.chance(0.3) ? 700 : 60)
  // Spreading false adds nothing, so about 93% of these replies carry no usage. The rest report
  // 95,000 prompt tokens, close to the window of 100,000 that compareKnowledge sets.
  const common = { delay, ...(random.chance(0.07) && { usage: FULL }) }
  const lookAround = (count: number): ScriptedAnswer => ({
    ...common,
    text: `I look ${makeMark('C')}.`,
    toolCalls: Array.from({ length: count }, () => {
      // The result's mark must not stand in the call.
      const number = makeMark('R').slice(1, -1)
      // With R12z the command holds 12 followed by # and prints R12z. findLooseCalls looks for
      // that number before the # to pair a result with its call.
      const command = `sleep ${random.between(0, 0.4).toFixed(2)}; printf 'R%sz' ${number} # ${makeMark('C')}`
      return { name: 'run_shell_command', arguments: { command, description: 'Look' } }
    }),
  })
  if (last.role === 'tool') {
    const called = messages.findLast((message) => message.tool_calls)!.tool_calls![0]!.function
    if (called.name === 'write_file') {
      const { path: planPath } = JSON.parse(called.arguments) as { path: string }
      return { delay, toolCalls: [{ name: 'mcp__session__SubmitPlan', arguments: { planPath } }] }
    }
    if (random.chance(0.35)) return lookAround(1)
    if (random.chance(0.07)) return { delay, status: 400, text: 'Refused' }
  }
  const said = `It is ${makeMark('A')} and that is the end of it ${makeMark('A')}.`
  // After a tool result this is false, and for 'hello' undefined, so both reach the default case.
  // Case matters: 'Plan approved' is no order to plan.
  const order =
    last.role === 'user' && /\b(work|slow|think|fail|break|plan|cut|ask)\b/.exec(withoutAsides(text))?.[1]
  switch (order) {
    case 'work':
      return lookAround(random.pick([1, 1, 2, 3]))
    case 'ask': {
      // The user's answer is the result.
      const question = `Which one, ${makeMark('R').slice(1, -1)} #?`
      const questions = [{ question, header: 'One', options: [{ label: 'This' }, { label: 'That' }] }]
      return { delay, toolCalls: [{ name: 'ask_user_question', arguments: { questions } }] }
    }
    case 'slow':
      return { ...common, text: said, pieceDelay: 150 }
    case 'think':
      return { ...common, reasoning: 'I think about it.', text: said }
    case 'fail':
      return { delay, status: 400, text: 'Asked to fail' }
    case 'break':
      return { text: said, breakOff: true, pieceDelay: 10 }
    case 'cut':
      return { text: said, finishReason: 'length' }
    case 'plan': {
      const path = `${/plansFolderPath: (.+)/.exec(text)?.[1] ?? '.'}/plan-${makeMark('C').slice(1, -1)}.md`
      return { delay, toolCalls: [{ name: 'write_file', arguments: { path, content: '# Plan\n\n1. Look' } }] }
    }
    default:
      return { ...common, text: said, pieceDelay: random.between(0, 20) }
  }
}
