/*
 * Drives `runInOrder` with a fake `run` that notes each name as it begins and can hold a plan
 * open, so that the order of `begun` shows what waited for what.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { runInOrder } from './run-in-order'

test('a list begins when the plan that was due before it is written, or as long after it as it was due', async () => {
  const begun: string[] = []
  let endPlan = (): void => {}
  const run = async (
    prompt: { name: string; dueAt?: number },
    turn: () => Promise<unknown>,
  ): Promise<void> => {
    const { name, dueAt } = prompt
    // What is due right now waits for nothing.
    if (dueAt) await turn()
    begun.push(name)
    if (name === 'plan') await new Promise<void>((end) => (endPlan = end))
  }
  const morning = Date.parse('2026-01-05T06:00')
  const plan = { name: 'plan', dueAt: morning }
  runInOrder([{ name: 'now' }, { name: 'list', dueAt: morning + 60_000 }, plan], run)
  await sleep(20)
  expect(begun).toEqual(['now', 'plan'])
  endPlan()
  await sleep(20)
  expect(begun).toEqual(['now', 'plan', 'list'])

  // Nobody ends this second plan, so `late` begins only once the 50 ms between the two due times
  // are over.
  runInOrder([plan, { name: 'late', dueAt: morning + 50 }], run)
  await expect.poll(() => begun.slice(3)).toEqual(['plan', 'late'])
})
