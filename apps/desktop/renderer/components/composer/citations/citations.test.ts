/*
 * Checks, against a running server and a model endpoint that records its requests, when a pinned
 * passage reaches the model. The tests share one server, one workspace and the document on margin
 * and stock that beforeAll adds. The first drives the page as a user would, the other two speak to
 * the server through the RPC client. Most of the proof lies in sentTo(), which gives the last
 * recorded conversation as text, so a message has to have arrived there before it is read.
 */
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
let callTool: (tool: string, args: Record<string, unknown>) => Promise<Record<string, string>>
let documentId: string
/**
 * Requests that offer no tools are passed over. Until there is one that does, the text holds no
 * message, and a poll simply goes on.
 */
const sentTo = () => JSON.stringify(model.requests.filter(({ tools }) => tools).at(-1)?.messages ?? '')

beforeAll(async () => {
  running = await startServerWithEngine()
  ;({ server, model } = running)
  workspaceId = await createWorkspace(server, 'Shop')
  client = createNodeRpcClient(server.url, { token: server.token })
  callTool = async (tool, args) => {
    const answer = (await client.invoke('tavrel:kb:callTool', tool, args)) as KbToolResult
    // A refused tool call fails here, with the server's own words, and not later through an id
    // that is missing.
    if (!answer.success) throw new Error(answer.error)
    return answer.data as Record<string, string>
  }
  const { base_id } = await callTool('kb_create_base', { name: 'Terms' })
  const content = '# Margin\n\nMargin is revenue less freight.\n\n# Stock\n\nStock is counted on Sundays.'
  const added = await callTool('kb_add_document', { base_id, title: 'Shop terms', content })
  documentId = added.document_id!
  // Vitest calls the function that beforeAll returns once the tests of the file are done.
  return running.end
})

test('a passage pinned before the first message is known to the first answer, and to a later one until it is removed', async () => {
  const { page } = await openAppPage({ server, workspaceId })
  const send = async (text: string) => {
    await page.locator('[data-tutorial="chat-input"]').click()
    await page.keyboard.type(text)
    await page.keyboard.press('Enter')
    // Returns once the model has been sent this text; until then sentTo() would still show the
    // request before it.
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
  // The pin has to outlive the server's process and the page's memory, so both are started anew
  // before the next message.
  await server.end('SIGTERM')
  // The same token is passed on, so that a client which already holds it can go on using it.
  await running.restart({ LUMET_SERVER_TOKEN: server.token })
  await page.reload()
  await send('And on Monday?')
  expect(sentTo()).toContain('Margin is revenue less freight.')
  // Another window unpins it, and pins it again.
  const { id } = ((await client.invoke('sessions:get')) as { id: string }[])[0]!
  const shown = () => page.getByRole('button', { name: 'Remove the pin: Margin' }).count()
  // Sent by the client and not by the page, so the chip can go away only if the page hears of the
  // change.
  await client.invoke('tavrel:kb:setSessionCitations', id, [])
  await expect.poll(shown).toBe(0)
  await client.invoke('tavrel:kb:setSessionCitations', id, [{ documentId, chunkHeading: 'Margin' }])
  await expect.poll(shown).toBe(1)
  await page.getByRole('button', { name: 'Remove the pin: Margin' }).click()
  await expect.poll(() => pins.textContent()).toBe('')
  await send('And now?')
  // The whole conversation is searched, so the passage may not linger in an earlier turn either.
  expect(sentTo()).not.toContain('less freight')
})

test('the list that was sent last holds, also when an earlier one takes longer to read', async () => {
  const { id } = (await client.invoke('sessions:create', workspaceId, { name: 'Terms' })) as { id: string }
  const pin = (refs: KbCitationRef[]) => client.invoke('tavrel:kb:setSessionCitations', id, refs)
  const margin = { documentId, chunkHeading: 'Margin' }
  const held = () => client.invoke('tavrel:kb:getSessionCitations', id)
  // Both lists go out without a wait between them. The first has a passage to look up and the
  // second is empty; by the time the first could be applied a newer one has come, so it answers
  // applied: false.
  const [first] = await Promise.all([pin([margin]), pin([])])
  expect(first).toMatchObject({ success: true, applied: false })
  expect(await held()).toMatchObject({ citations: [] })

  // Something has to be pinned first, or the empty list at the end would prove nothing.
  await pin([margin])
  // A passage whose document doesn't exist is named under missing, as title and chunk id. The call
  // still replaces the list, so the margin pin is gone afterwards.
  expect(await pin([{ documentId: 'gone', docTitle: 'Old terms', chunkId: 'x' }])).toMatchObject({
    missing: ['Old terms / x'],
  })
  expect(await held()).toMatchObject({ citations: [] })
})

test('a passage speaks only in chats on its data source, and in their copies as the documents are now', async () => {
  const { base_id } = await callTool('kb_create_base', { name: 'Shop A' })
  const content = '# Profit\n\nProfit leaves out gifts.'
  const { document_id } = await callTool('kb_add_document', { base_id, title: 'Terms of A', content })
  const [own, other] = await Promise.all(
    ['A', 'B'].map(async (name) => {
      const place = { host: '127.0.0.1', port: 1, database: 'shop', user: 'x' }
      return ((await client.invoke('tavrel:dataSources:create', { name, ...place })) as { id: string }).id
    }),
  )
  // Ties the base to source A alone, so a chat on B may not see its passages.
  await callTool('kb_set_base_datasource_keys', { base_id: base_id!, datasource_keys: [own] })
  const create = async (options: object) =>
    ((await client.invoke('sessions:create', workspaceId, options)) as { id: string }).id
  const ask = async (id: string, text: string) => {
    await client.invoke('sessions:sendMessage', id, text)
    await expect.poll(sentTo).toContain(text)
    // The answer has to be over before the next step changes the chat's data source or copies the
    // chat.
    await expect.poll(async () => (await readSession(id)).isProcessing).toBe(false)
  }
  const readSession = async (id: string) =>
    (await client.invoke('sessions:getMessages', id)) as { isProcessing: boolean; messages: { id: string }[] }
  const id = await create({ dataSourceId: own })
  await client.invoke('tavrel:kb:setSessionCitations', id, [
    { documentId: document_id, chunkHeading: 'Profit' },
  ])
  await ask(id, 'On its own?')
  expect(sentTo()).toContain('leaves out gifts')
  // The pin isn't touched here: only the source moves, from A to B and back, and the passage goes
  // and returns with it.
  await client.invoke('tavrel:dataSources:setSessionDataSource', workspaceId, id, other)
  await ask(id, 'On another?')
  expect(sentTo()).not.toContain('leaves out gifts')
  await client.invoke('tavrel:dataSources:setSessionDataSource', workspaceId, id, own)
  await ask(id, 'Back again?')
  expect(sentTo()).toContain('leaves out gifts')

  // The document goes while the chat still has its pin. The copy is made from the last message,
  // and what it sends may hold the passage neither as a pin nor in the messages it took over.
  await callTool('kb_delete_document', { document_id: document_id! })
  const { messages } = await readSession(id)
  const copy = await create({ branchFromSessionId: id, branchFromMessageId: messages.at(-1)!.id })
  await ask(copy, 'In the copy?')
  expect(sentTo()).not.toContain('leaves out gifts')
})
