/*
 * Runs the turn loop against a fake engine to check what survives when the user stops a turn. The
 * first test stops a turn whose prompt is open and expects the updates from both sides of the
 * stop. The second stops two turns before their prompts went out and checks the order in which the
 * engine gets them.
 */
import { setImmediate } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import type { EngineConnection } from '../process/engine-connection'
import type { EngineSession } from '../session/engine-session'
import { TurnLoop, type TurnLoopParts } from './turn-loop'

function createLoop(callAcp: unknown): TurnLoop {
  // The promised `setImmediate` stands in for `ensureProcess`, so a turn that has just begun can't
  // be prompting yet.
  const loop: TurnLoop = new TurnLoop({
    connection: { callAcp, ensureProcess: setImmediate } as Partial<EngineConnection> as EngineConnection,
    session: { ensureOrvanSession: async () => 'session' } as Partial<EngineSession> as EngineSession,
    isCommand: () => false,
    buildPrompt: () => [],
    buildRecoveryContext: () => undefined,
    getContextWindow: () => undefined,
    onMessageRecorded: () => {},
    onToolResult: () => {},
    takeSourceRestart: async () => undefined,
    stop: () => loop.stop(true),
    debug: () => {},
  } as Partial<TurnLoopParts> as TurnLoopParts)
  return loop
}

const say = (text: string) => ({ sessionUpdate: 'dadud_message_chunk', content: { type: 'text', text } })
const call = { sessionUpdate: 'tool_call', toolCallId: 'call' }
const result = { sessionUpdate: 'tool_call_update', toolCallId: 'call', rawOutput: '3 rows deleted' }

test.each([
  ['words', [say('All is')], [say(' well')], 'All is well'],
  ['results', [call], [result], '3 rows deleted'],
  ['calls', [], [call, result], '3 rows deleted'],
])(
  'a stopped turn has also the %s from before the engine heard of the stop',
  async (_, before, after, shown) => {
    let answerPrompt = () => {}
    const loop = createLoop(() => new Promise<void>((resolve) => (answerPrompt = resolve)))
    const texts: string[] = []
    const follow = async () => {
      for await (const event of loop.run('', [], {})) {
        if (event.type === 'text_complete') texts.push(event.text)
        if (event.type === 'tool_result') texts.push(event.result)
      }
    }
    const turn = follow()
    // `receive` drops updates while no turn is prompting, so the test must wait for that first.
    await vi.waitFor(() => expect(loop.isPrompting).toBe(true))
    for (const update of before) loop.receive(update)
    loop.stop(true)
    // The stop has left no current turn, so `receive` would ignore these; only `receiveLastWords`
    // still reaches the fading one.
    for (const update of after) loop.receiveLastWords(update)
    // Answering ends the fade, which completes the pending text and closes the queue; without that
    // `follow` would go on waiting.
    answerPrompt()
    await turn
    expect(texts).toEqual([shown])
  },
)

test('what was stopped early reaches the engine ahead of what was said after it', async () => {
  const prompts: unknown[] = []
  const callAcp = async (_method: string, { _meta }: { _meta: { messageId: string } }) => {
    prompts.push(_meta.messageId)
    // The slow answer keeps each prompt open for a while, so that one sent without waiting its
    // turn would show in the order.
    for (let i = 0; i < 10; i++) await setImmediate()
    return { stopReason: 'end_turn' }
  }
  const loop = createLoop(callAcp)
  // The first `next()` runs the generator up to its first wait, so the turn is already current
  // when `stop` is called.
  const begin = (messageId: string) => void loop.run('', [], { messageId }).next()
  for (const messageId of ['first', 'second']) {
    begin(messageId)
    loop.stop(true)
  }
  await vi.waitFor(() => expect(prompts).toContain('first'), { interval: 0 })
  begin('third')
  await vi.waitFor(() => expect(prompts).toHaveLength(3))
  expect(prompts).toEqual(['first', 'second', 'third'])
})
