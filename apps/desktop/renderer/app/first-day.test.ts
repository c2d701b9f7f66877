/*
 * Plays a newcomer's first day in a browser page against a running server and a scripted model
 * endpoint. All tests share one server, workspace and endpoint, and their order matters: the first
 * connects a provider, the second adds another and removes both, and the third logs out and begins
 * again. The first test also replaces `server` when it restarts it, so the later ones must read
 * the variable and not keep an old copy.
 */
import { readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { openAppPage } from '../../../../tests/browser/app-page'
import { startModelEndpoint, type ModelEndpoint } from '../../../../tests/model-endpoint/model-endpoint'
import { startServerWithEngine, type Running } from '../../../../tests/running-server'
import type { RunningServer } from '../../../../tests/server-program'

const report = join(homedir(), 'report')
const writeReport = { name: 'run_shell_command', arguments: { command: `echo 42 > '${report}'` } }

let model: ModelEndpoint
let server: RunningServer
let restart: Running['restart']
let workspaceId: string

beforeAll(async () => {
  const running = await startServerWithEngine({
    isConnected: false,
    apiKey: 'right-key',
    // Picks the answer by what the request holds, so the order of the checks counts. A request
    // without tools gets the text that later heads the chat.
    fallback: ({ messages, tools }) => {
      if (!tools) return { text: 'Sales report' }
      // Comes in delayed pieces, so that the page can be reloaded after the first one shows and
      // before the last has arrived.
      if (messages.at(-1)!.role === 'tool') return { text: ['It is ', 'all ', 'written.'], pieceDelay: 500 }
      // Looks at the last message only, so an earlier "Go on" in the history doesn't bring the
      // long answer again.
      if (JSON.stringify(messages.at(-1)).includes('Go on')) {
        return { text: Array.from({ length: 99 }, () => 'more '), pieceDelay: 200 }
      }
      const isFirst = !messages.some(({ role }) => role === 'tool')
      return isFirst ? { toolCalls: [writeReport] } : { text: 'As I said, 42.' }
    },
  })
  ;({ server, restart, model } = running)
  const client = createNodeRpcClient(server.url, { token: server.token })
  ;({ id: workspaceId } = (await client.invoke('server:createWorkspace', 'Sales')) as { id: string })
  client.destroy()
  // Vitest calls a function returned from `beforeAll` when the tests are done.
  return running.end
})

/**
 * `exact` makes a string match the whole name, with its case. Playwright ignores it for a regular
 * expression.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).click()

test('a newcomer connects a model and has work done, and finds all of it again after a restart', async () => {
  const { page, pageErrors } = await openAppPage({ server, workspaceId })
  const type = async (text: string) => {
    await page.keyboard.type(text)
    await page.keyboard.press('Enter')
  }
  const composer = page.locator('[data-tutorial="chat-input"]')

  await press(page, /^Tavrel or/)
  // Each screen says what it is for, also to those who only hear it.
  await page.getByRole('heading', { level: 1 }).waitFor()
  await press(page, /^Another service/)
  // Each row is an address, a key and the alert they must bring. The last one, with a slash behind
  // the address, expects none and leads on to "Get started".
  for (const [address, key, answer] of [
    [model.url, '', 'Enter the API key'],
    ['http://127.0.0.1:1', 'right-key', 'Nothing answers at this address'],
    [model.url, 'wrong-key', 'The service refused this API key'],
    [`${model.url}/`, 'right-key', undefined],
  ] as const) {
    await page.getByLabel('Base URL').fill(address)
    await page.getByLabel('API key').fill(key)
    await page.keyboard.press('Enter')
    if (answer) await page.getByRole('alert').filter({ hasText: answer }).waitFor()
  }
  await press(page, 'Get started')
  await page.getByText('What can I do for you?').waitFor()
  // The list's own button, beside a new chat.
  await page.locator('[data-focus-zone=navigator]').getByRole('button', { name: 'New chat' }).click()
  // What follows is typed into whatever has the focus, so the test waits until that is the chat's
  // field.
  await composer.and(page.locator(':focus')).waitFor()
  await type('Write the report')

  // In the middle of the turn, twice.
  const card = page.getByRole('region', { name: 'Permission required' })
  await card.getByText('echo 42').waitFor()
  // The question for permission is still open here and has to come back after the reload.
  await page.reload()
  await card.getByRole('button', { name: 'Allow', exact: true }).click()
  await page.getByText('It is').waitFor()
  await page.reload()
  await page.getByText('It is all written.').waitFor()
  // `echo` ends its output with a line break.
  expect(readFileSync(report, 'utf8')).toBe('42\n')
  await composer.click()
  // Left without Enter: this draft must outlive the restart, and is completed further down.
  await page.keyboard.type('How many')

  const { port } = new URL(server.url)
  await server.end('SIGTERM')
  // The same port and token as before, so that the page that is already open can reach the new
  // server.
  server = await restart({ LUMET_RPC_PORT: port, LUMET_SERVER_TOKEN: server.token })
  await page.reload()
  await page.getByRole('heading', { name: 'Sales report' }).waitFor()
  await page.getByText('It is all written.').waitFor()
  // A message that the reloads or the restart had doubled would raise this count.
  expect(await page.locator('[data-turn]').count()).toBe(2)
  // A line break behind it doesn't show.
  await composer.filter({ hasText: /^How many\n?$/ }).waitFor()
  await composer.click()
  await page.keyboard.press('End')
  await type(' were it?')
  await page.getByText('As I said, 42.').waitFor()
  // The result of the command has to reach the model again after the restart, not only the page.
  expect(model.requests.at(-1)!.messages.map(({ role }) => role)).toContain('tool')

  await type('Go on')
  await page.getByText('more more').waitFor()
  // The first Escape only brings the hint, and the second one stops the answer. It is long enough
  // to be still running by then.
  await page.keyboard.press('Escape')
  await page.getByText('again to interrupt').waitFor()
  await page.keyboard.press('Escape')
  await page.getByText('Response interrupted').waitFor()

  // Queued for the next request, which gets it in place of what `fallback` would say.
  model.answers.push({ status: 402, text: 'Pay first' })
  await composer.click()
  await type('Once more')
  await page.getByText('has no credit left').waitFor()
  // The failure is kept with the chat, so its buttons must be there after a reload too.
  await page.reload()
  await page.getByRole('button', { name: 'Retry' }).waitFor()
  await press(page, 'Update credentials')
  await page.getByText('Model providers').waitFor()

  const stored = readFileSync(join(homedir(), '.lumet-dadud', 'config.json'), 'utf8')
  expect(stored).not.toContain('right-key')
  // Checked last, so that it covers every step and reload above.
  expect(pageErrors).toEqual([])
})

test('a connected user finds the way to another model, and to none', async () => {
  const other = await startModelEndpoint({ models: ['another-model'] })
  const { page } = await openAppPage({ server, workspaceId })
  await press(page, 'scripted-model')
  await page.getByRole('menuitem', { name: 'Connect a model' }).click()
  // A locator is looked up anew at each use, so it can be made before the dialog is open.
  const dialog = page.getByRole('dialog')
  await press(page, /^Another service/)
  await dialog.getByLabel('Base URL').fill(other.url)
  await dialog.getByLabel('API key').fill('any')
  await page.keyboard.press('Enter')
  // Nothing clicks the field: the focus has to return to it by itself once the dialog has closed.
  await page.locator('[data-tutorial="chat-input"]:focus').waitFor()
  await page.keyboard.type('Hello')
  await page.getByRole('textbox').getByText('Hello').waitFor()
  await press(page, 'Settings')
  await press(page, /^AI/)
  await page.getByRole('button', { name: /^Model: / }).click()
  await page.getByRole('button', { name: 'another-model' }).click()
  await page.getByRole('button', { name: 'Model: another-model' }).waitFor()

  // Two providers are there, one from the first test and one from this, so the counts go from 2 to
  // 1 to 0.
  for (const left of [1, 0]) {
    await page.getByRole('button', { name: 'Remove' }).first().click()
    await dialog.getByRole('button', { name: 'Remove' }).click()
    // Waits for the entry to go, or the next round could press the button of the one just removed.
    await expect.poll(() => page.getByRole('button', { name: 'Remove' }).count()).toBe(left)
  }
  await page.getByText('No provider yet').waitFor()
  await page.getByRole('button', { name: 'Model: No model available' }).waitFor()
  await other.close()
})

test('after a reset the app begins anew, and works without a model until one is wanted', async () => {
  const client = createNodeRpcClient(server.url, { token: server.token })
  await client.invoke('auth:logout')
  client.destroy()
  const { page } = await openAppPage({ server, workspaceId })
  await press(page, 'Set up later')
  await page.locator('[data-tutorial="chat-input"]:focus').waitFor()
  await page.keyboard.type('Hello')
  await page.keyboard.press('Enter')
  await press(page, 'Connect a model')
  await press(page, /^Another service/)
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('Base URL').fill(model.url)
  await dialog.getByLabel('API key').fill('right-key')
  await page.keyboard.press('Enter')
  await press(page, 'Retry')
  // A chat without a tool result gets the command and thus the permission card, another gets the
  // text. Either shows that the model has answered. `first` avoids an error from Playwright if
  // both match.
  await page
    .getByText('As I said, 42.')
    .or(page.getByRole('region', { name: 'Permission required' }))
    .first()
    .waitFor()
  // Retry must answer the message that is already there and not add it a second time.
  expect(await page.locator('[data-turn]').getByText('Hello', { exact: true }).count()).toBe(1)
})
