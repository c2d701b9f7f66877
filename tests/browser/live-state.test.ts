/*
 * Checks that an answer still being streamed survives a reload of the page. The set-up starts a
 * scripted model, an engine pointed at it and a server with one workspace. The test then queues
 * answers in the shared `answers` list, sends a message through the page, reloads midway and
 * compares the finished list with the whole script.
 */
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { buildEngineProgram, writeEngineSettings } from '../engine-program'
import { startModelEndpoint, type ModelEndpoint, type ScriptedAnswer } from '../model-endpoint/model-endpoint'
import { buildServerProgram, startServerProgram, type RunningServer } from '../server-program'
import { openAppPage } from './app-page'

let engine: Awaited<ReturnType<typeof buildEngineProgram>>
let program: Awaited<ReturnType<typeof buildServerProgram>>
let model: ModelEndpoint
let server: RunningServer
let workspaceId: string
const answers: ScriptedAnswer[] = []

beforeAll(async () => {
  // Requests without tools get 'Fine.' and leave the queue alone, so a side request can't use up
  // the answer meant for the chat. An empty queue gives 'Fine.' too.
  const fallback = ({ tools }: { tools?: unknown[] }) =>
    (tools?.length ? answers.shift() : undefined) ?? { text: 'Fine.' }
  ;[engine, program, model] = await Promise.all([
    buildEngineProgram(),
    buildServerProgram(),
    startModelEndpoint({ fallback }),
  ])
  writeEngineSettings(model.url)
  server = await startServerProgram(program.programPath, { ORVAN_CODE_CLI: engine.cliPath })
  const client = createNodeRpcClient(server.url, { token: server.token })
  ;({ id: workspaceId } = (await client.invoke('server:createWorkspace', 'Sales')) as { id: string })
  client.destroy()
}, 60_000)

afterAll(async () => {
  await server.end('SIGKILL')
  await model.close()
  engine.remove()
  program.remove()
})

test('live', async () => {
  const { page, pageErrors } = await openAppPage({
    server,
    workspaceId,
    file: 'playground.html',
    query: { sample: 'live-state' },
  })
  page.on('console', (line) => console.log('PAGE', line.text()))
  const items = () => page.locator('ol li').allTextContents()
  await page.locator('[data-state]').waitFor()
  await page.waitForTimeout(1500)
  await page.screenshot({ path: '/tmp/live1.png' })
  await page.getByRole('button', { name: 'New session' }).click()
  // 40 pieces with 100 ms between them stream for about 3.9 seconds, which leaves time to reload
  // after w5.
  const words = Array.from({ length: 40 }, (_, n) => `w${n} `)
  answers.push({ text: words, pieceDelay: 100 }, { text: 'Second.' })
  await page.getByLabel('Message').fill('Talk')
  await page.keyboard.press('Enter')
  await vi.waitFor(async () => expect((await items())[1]).toContain('w5'), 15000)
  console.log(await items())
  await page.reload()
  await page.locator('nav button').nth(1).click()
  // The space after w1 keeps w10 to w19 from matching. This piece was shown before the reload, so
  // the page must get it back.
  await vi.waitFor(async () => expect((await items())[1]).toContain('w1 '), 5000)
  console.log('after reload', await items())
  await page.waitForTimeout(500)
  console.log('later', await items())
  await vi.waitFor(
    async () => expect(await page.locator('ol').getAttribute('aria-busy')).toBe('false'),
    15000,
  )
  console.log('end', await items())
  await page.screenshot({ path: '/tmp/live2.png' })
  // Exact equality also catches a piece lost or doubled around the reload.
  expect(await items()).toEqual(['user: Talk', `assistant: ${words.join('').trim()}`])
  expect(pageErrors).toEqual([])
}, 60000)
