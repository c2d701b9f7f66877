import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { runInOrder } from './run-in-order'

test('a list begins when the plan that was due before it is written, or as long after it as it was due', async () => {
  const begun: string[] = []
  let endPlan = (): void => {}
  const run = async ({ name }: { name: string }, turn: () => Promise<unknown>): Promise<void> => {
    await turn()
    begun.push(name)
    if (name === 'plan') await new Promise<void>((end) => (endPlan = end))
  }
  const plan = { name: 'plan', dueAt: 1 }
  runInOrder([{ name: 'list', dueAt: 60_000 }, plan], run)
  await sleep(20)
  expect(begun).toEqual(['plan'])
  endPlan()
  await sleep(20)
  expect(begun).toEqual(['plan', 'list'])

  runInOrder([plan, { name: 'late', dueAt: 51 }], run)
  await expect.poll(() => begun.slice(2)).toEqual(['plan', 'late'])
})
