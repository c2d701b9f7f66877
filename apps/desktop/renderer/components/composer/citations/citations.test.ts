import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import type { KbCitationRef } from '@lumet/shared/protocol/contracts/knowledge-base'
import type { KbToolResult } from '@lumet/shared/warehouse/data-source-types'
import { beforeAll, expect, test } from 'vitest'
import { openAppPage } from '../../../../../../tests/browser/app-page'
import type { ModelEndpoint } from '../../../../../../tests/model-endpoint/model-endpoint'
import { createWorkspace, startServerWithEngine } from '../../../../../../tests/running-server'
import type { RunningServer } from '../../../../../../tests/server-program'

let running: Awaited<ReturnType<typeof startServerWithEngine>>
let server: RunningServer
let model: ModelEndpoint
let workspaceId: string
let client: ReturnType<typeof createNodeRpcClient>
let documentId: string

beforeAll(async () => {
  running = await startServerWithEngine()
  ;({ server, model } = running)
  workspaceId = await createWorkspace(server, 'Shop')
  client = createNodeRpcClient(server.url, { token: server.token })
  const callTool = async (tool: string, args: Record<string, unknown>) => {
    const answer = (await client.invoke('tavrel:kb:callTool', tool, args)) as KbToolResult
    if (!answer.success) throw new Error(answer.error)
    return answer.data as Record<string, string>
  }
  const { base_id } = await callTool('kb_create_base', { name: 'Terms' })
  const content = '# Margin\n\nMargin is revenue less freight.\n\n# Stock\n\nStock is counted on Sundays.'
  const added = await callTool('kb_add_document', { base_id, title: 'Shop terms', content })
  documentId = added.document_id!
  return running.end
})

test('a passage pinned before the first message is known to the first answer, and to a later one until it is removed', async () => {
  const { page } = await openAppPage({ server, workspaceId })
  const sentTo = () => JSON.stringify(model.requests.filter(({ tools }) => tools).at(-1)?.messages ?? '')
  const send = async (text: string) => {
    await page.locator('[data-tutorial="chat-input"]').click()
    await page.keyboard.type(text)
    await page.keyboard.press('Enter')
    await expect.poll(sentTo).toContain(text)
  }
  await page.getByRole('button', { name: 'New chat' }).first().click()
  const pins = page.getByRole('button', { name: 'Pin passages of the knowledge base to this chat' })
  await pins.click()
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('textbox').fill('margin')
  await page.keyboard.press('Enter')
  await dialog.getByRole('button', { name: 'Pin', exact: true }).click()
  await page.keyboard.press('Escape')

  await send('How large was it?')
  expect(sentTo()).toContain('Margin is revenue less freight.')
  await server.end('SIGTERM')
  await running.restart({ LUMET_SERVER_TOKEN: server.token })
  await page.reload()
  await send('And on Monday?')
  expect(sentTo()).toContain('Margin is revenue less freight.')
  await page.getByRole('button', { name: 'Remove the pin: Margin' }).click()
  await expect.poll(() => pins.textContent()).toBe('')
  await send('And now?')
  expect(sentTo()).not.toContain('less freight')
})

test('the list that was sent last holds, also when an earlier one takes longer to read', async () => {
  const { id } = (await client.invoke('sessions:create', workspaceId, { name: 'Terms' })) as { id: string }
  const pin = (refs: KbCitationRef[]) => client.invoke('tavrel:kb:setSessionCitations', id, refs)
  const margin = { documentId, chunkHeading: 'Margin' }
  const held = () => client.invoke('tavrel:kb:getSessionCitations', id)
  const [first] = await Promise.all([pin([margin]), pin([])])
  expect(first).toMatchObject({ success: true, applied: false })
  expect(await held()).toMatchObject({ citations: [] })

  await pin([margin])
  expect(await pin([{ documentId: 'gone', docTitle: 'Old terms', chunkId: 'x' }])).toMatchObject({
    missing: ['Old terms / x'],
  })
  expect(await held()).toMatchObject({ citations: [] })
})
