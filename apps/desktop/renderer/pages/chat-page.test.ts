import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { openAppPage } from '../../../../tests/browser/app-page'
import { buildEngineProgram, writeEngineSettings } from '../../../../tests/engine-program'
import { startModelEndpoint, type ModelEndpoint } from '../../../../tests/model-endpoint/model-endpoint'
import { buildServerProgram, startServerProgram, type RunningServer } from '../../../../tests/server-program'

let engine: Awaited<ReturnType<typeof buildEngineProgram>>
let program: Awaited<ReturnType<typeof buildServerProgram>>
let model: ModelEndpoint
let server: RunningServer
let page: Page
let field: Locator

beforeAll(async () => {
  ;[engine, program, model] = await Promise.all([
    buildEngineProgram(),
    buildServerProgram(),
    startModelEndpoint(),
  ])
  writeEngineSettings(model.url)
  server = await startServerProgram(program.programPath, { ORVAN_CODE_CLI: engine.cliPath })
  const client = createNodeRpcClient(server.url, { token: server.token })
  await client.invoke('onboarding:deferSetup')
  const { id: workspaceId } = (await client.invoke('server:createWorkspace', 'Sales')) as { id: string }
  client.destroy()
  ;({ page } = await openAppPage({ server, workspaceId }))
  field = page.getByRole('textbox').last()
}, 60_000)

afterAll(async () => {
  await server.end('SIGKILL')
  await model.close()
  engine.remove()
  program.remove()
})

test('a first message makes a session, and what is typed meanwhile stands in its composer', async () => {
  model.fallback = ({ tools }) =>
    tools ? { text: ['It is ', 'all ', 'there.'], delay: 300, pieceDelay: 100 } : { text: 'A title' }
  await field.click()
  await page.keyboard.type('Is it there?')
  await page.keyboard.press('Enter')
  await page.keyboard.type('and next')
  await page.getByText('It is all there.').waitFor()
  expect(await page.evaluate(() => document.activeElement!.textContent)).toBe('and next')
  await vi.waitFor(async () => expect(await page.getByRole('status').count()).toBe(0))

  await page.keyboard.press('Enter')
  await page.locator('[data-turn^=user]', { hasText: 'and next' }).waitFor()
  await page.getByRole('button', { name: 'New chat' }).first().click()
  await page.getByText('What can I do for you?').waitFor()
  expect((await field.textContent())!.trim()).toBe('')
  await page.goBack()
  await page.reload()
  await page.locator('[data-turn^=user]', { hasText: 'and next' }).waitFor()
  expect(await page.locator('[data-turn]').count()).toBe(4)
})
