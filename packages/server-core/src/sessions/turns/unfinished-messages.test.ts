import { expect, test } from 'vitest'
import { beginStop } from '../clean-up'
import { createTestContext } from '../fixtures/test-context'

test('a message whose turn runs again stays noted, though the end of the last one is stored only then', async () => {
  const context = createTestContext()
  const { unfinished } = context
  const managed = context.addSession('chat')
  for (const id of ['retried', 'answered']) unfinished.note(managed, id)
  const removal = unfinished.removeAfter(Promise.resolve(), unfinished.listSaid(managed))
  unfinished.note(managed, 'retried')
  await removal
  expect(unfinished.listSaid(managed)).toEqual(['retried'])
})

test('a stop ends what a turn has said, and not what a killed server left, of which it has not read yet', () => {
  const context = createTestContext()
  const { unfinished } = context
  const [starting, running] = ['starting', 'running'].map((id) => {
    const managed = Object.assign(context.addSession(id), { isProcessing: true })
    unfinished.note(managed, `${id}-message`)
    return managed
  })
  starting!.isTurnStarting = true
  beginStop(context)
  expect(unfinished.listSaid(starting!)).toEqual(['starting-message'])
  expect(unfinished.listSaid(running!)).toEqual([])
})
