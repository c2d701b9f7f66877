/*
 * Checks through the handlers which knowledge-base calls run again when a request id repeats:
 * adding a document happens once, a status change each time. The tool call is mocked, so the tests
 * only count how often it is reached.
 */
import { expect, test, vi } from 'vitest'
import { createHandlerCalls } from '../fixtures/handler-calls'

/**
 * vi.mock is moved above ordinary constants, so the function that it uses must be hoisted too.
 */
const callKbTool = vi.hoisted(() => vi.fn(async () => ({ success: true })))
vi.mock('../../warehouse/warehouse-calls', async (load) => ({ ...(await load<object>()), callKbTool }))

test('a call that got no answer adds nothing twice, but changes back what was changed since', async () => {
  const { callAs } = createHandlerCalls()
  const change = (requestId: string, tool: string, status?: string) =>
    callAs({ requestId }, 'tavrel:kb:callTool', tool, { status })
  await change('add', 'kb_add_document')
  await change('add', 'kb_add_document')
  expect(callKbTool).toHaveBeenCalledOnce()
  callKbTool.mockClear()

  await change('off', 'kb_set_chunk_status', 'disabled')
  await change('on', 'kb_set_chunk_status', 'active')
  // The id 'off' comes a second time and must still run, or the chunk would stay active.
  await change('off', 'kb_set_chunk_status', 'disabled')
  expect(callKbTool).toHaveBeenCalledTimes(3)
})
