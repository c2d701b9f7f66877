import { expect, test } from 'vitest'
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
