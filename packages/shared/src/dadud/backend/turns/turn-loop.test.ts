import { setImmediate } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import type { EngineConnection } from '../process/engine-connection'
import type { EngineSession } from '../session/engine-session'
import { TurnLoop, type TurnLoopParts } from './turn-loop'

test('what was stopped early reaches the engine ahead of what was said after it', async () => {
  const prompts: unknown[] = []
  const callAcp = async (_method: string, { _meta }: { _meta: { messageId: string } }) => {
    prompts.push(_meta.messageId)
    for (let i = 0; i < 10; i++) await setImmediate()
    return { stopReason: 'end_turn' }
  }
  const loop: TurnLoop = new TurnLoop({
    connection: { callAcp, ensureProcess: setImmediate } as Partial<EngineConnection> as EngineConnection,
    session: { ensureOrvanSession: async () => 'session' } as Partial<EngineSession> as EngineSession,
    isCommand: () => false,
    buildPrompt: () => [],
    buildRecoveryContext: () => undefined,
    onMessageRecorded: () => {},
    stop: () => loop.stop(true),
    debug: () => {},
  } as Partial<TurnLoopParts> as TurnLoopParts)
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
