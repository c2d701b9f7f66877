import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import type { KbToolResult } from '@lumet/shared/warehouse/data-source-types'
import { expect, test } from 'vitest'
import { openAppPage } from '../../../../../../tests/browser/app-page'
import { createWorkspace, startServerWithEngine } from '../../../../../../tests/running-server'

test('a passage pinned before the first message is known to the first answer, and stays until it is removed', async ({
  onTestFinished,
}) => {
  const { server, model, end } = await startServerWithEngine()
  onTestFinished(end)
  const workspaceId = await createWorkspace(server, 'Shop')
  const client = createNodeRpcClient(server.url, { token: server.token })
  const callTool = async (tool: string, args: Record<string, unknown>) => {
    const answer = (await client.invoke('tavrel:kb:callTool', tool, args)) as KbToolResult
    if (!answer.success) throw new Error(answer.error)
    return answer.data as Record<string, string>
  }
  const { base_id } = await callTool('kb_create_base', { name: 'Terms' })
  const content = '# Margin\n\nMargin is revenue less freight.\n\n# Stock\n\nStock is counted on Sundays.'
  await callTool('kb_add_document', { base_id, title: 'Shop terms', content })

  const { page } = await openAppPage({ server, workspaceId })
  const sentTo = () => JSON.stringify(model.requests.filter(({ tools }) => tools).at(-1)?.messages ?? '')
  const send = async (text: string) => {
    await page.locator('[data-tutorial="chat-input"]').click()
    await page.keyboard.type(text)
    await page.keyboard.press('Enter')
    await expect.poll(sentTo, { timeout: 30_000 }).toContain(text)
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
  await page.reload()
  await page.getByRole('button', { name: 'Remove the pin: Margin' }).click()
  await expect.poll(() => pins.textContent()).toBe('')
  await send('And now?')
  expect(sentTo()).not.toContain('less freight')
})
