/*
 * Drives the app page in a browser against a server program, an engine program and a scripted
 * model endpoint, which are started once and shared. The tests build on one another through that
 * server and its workspace: the first connects a model, the second starts from that connection and
 * ends with no provider, the third logs out and meets the setup again. They therefore have to run
 * in the order written.
 */
import { readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { openAppPage } from '../../../../../tests/browser/app-page'
import { buildEngineProgram } from '../../../../../tests/engine-program'
import { startModelEndpoint, type ModelEndpoint } from '../../../../../tests/model-endpoint/model-endpoint'
import {
  buildServerProgram,
  startServerProgram,
  type RunningServer,
} from '../../../../../tests/server-program'

let engine: Awaited<ReturnType<typeof buildEngineProgram>>
let program: Awaited<ReturnType<typeof buildServerProgram>>
let model: ModelEndpoint
let server: RunningServer
let workspaceId: string

beforeAll(async () => {
  ;[engine, program, model] = await Promise.all([
    buildEngineProgram(),
    buildServerProgram(),
    startModelEndpoint({ apiKey: 'right-key', fallback: () => ({ text: 'Welcome aboard.' }) }),
  ])
  // This has to wait for the builds above, as it needs the path of the server program to run and
  // hands the server the engine's path through the environment.
  server = await startServerProgram(program.programPath, { ORVAN_CODE_CLI: engine.cliPath })
  // This client lives only long enough to make the workspace on which the tests open their pages.
  const client = createNodeRpcClient(server.url, { token: server.token })
  ;({ id: workspaceId } = (await client.invoke('server:createWorkspace', 'Sales')) as { id: string })
  client.destroy()
}, 60_000)

afterAll(async () => {
  // The server goes first, so that it no longer uses the endpoint or the programs when these are
  // taken away.
  await server.end('SIGKILL')
  await model.close()
  engine.remove()
  program.remove()
})

/**
 * The exact match matters where one name is part of another: 'Connect' would otherwise match
 * 'Connect a model' as well.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()

test('a newcomer connects a model, after some mistakes, and writes the first message', async () => {
  const { page, pageErrors } = await openAppPage({ server, workspaceId })
  await page.getByRole('button', { name: 'Tavrel' }).click()
  // Fill replaces what a field held, so each attempt starts clean from the one before. Enter
  // submits the form, which tests the keyboard way too.
  const connect = async (address: string, key: string) => {
    await page.getByLabel('Base URL').fill(address)
    await page.getByLabel('API key').fill(key)
    await page.keyboard.press('Enter')
  }
  // A wait that runs out of time fails the test, so the callers need no further expect.
  const expectError = (text: string) => page.getByRole('alert').filter({ hasText: text }).waitFor()

  // The mistakes come one at a time: no key, an address without a listener, a key the endpoint
  // refuses. The form has to stay open after each, or the next call would find no fields to fill.
  await connect(model.url, '')
  await expectError('Enter the API key')
  await connect('http://127.0.0.1:1', 'right-key')
  await expectError('Nothing answers at this address')
  await connect(model.url, 'wrong-key')
  await expectError('The service refused this API key')
  await connect(model.url, 'right-key')
  await press(page, 'Get started')

  const field = page.getByRole('textbox').last()
  await field.click()
  await page.keyboard.type('Hello')
  await page.keyboard.press('Enter')
  await page.getByText('Welcome aboard.').first().waitFor()
  expect(model.requests[0]?.authorization).toBe('Bearer right-key')
  // The key went out with the model request, yet the config file in the home directory must not
  // hold it in plain text.
  expect(readFileSync(join(homedir(), '.lumet-dadud', 'config.json'), 'utf8')).not.toContain('right-key')

  // The reload drops the page's own state, so the answer can show again only if the conversation
  // was kept elsewhere.
  await page.reload()
  await page.getByText('Welcome aboard.').first().waitFor()
  expect(pageErrors).toEqual([])
})

test('a connected user finds the way to another model, and to none', async () => {
  const other = await startModelEndpoint({ models: ['another-model'] })
  const { page } = await openAppPage({ server, workspaceId })
  // The button bears the name of the model in use, which is there only because the first test
  // connected one.
  await press(page, 'scripted-model')
  await page.getByRole('menuitem', { name: 'Connect a model' }).click()
  await press(page, 'Connect')
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('Base URL').fill(other.url)
  await dialog.getByLabel('API key').fill('any')
  await page.keyboard.press('Enter')
  // Waits until the dialog has left the page, so that the next click does not meet it.
  await dialog.waitFor({ state: 'detached' })
  await page.getByRole('combobox', { name: 'Model' }).click()
  await page.getByRole('option', { name: 'another-model' }).click()
  await page.getByRole('combobox', { name: 'Model' }).filter({ hasText: 'another-model' }).waitFor()

  // Two providers are connected by now: the first pass leaves 1 Remove button, the second 0. Each
  // removal is confirmed in the dialog, and the poll lets the list catch up before the next pass
  // counts on it.
  for (const left of [1, 0]) {
    await page.getByRole('button', { name: 'Remove' }).first().click()
    await dialog.getByRole('button', { name: 'Remove' }).click()
    await vi.waitFor(async () => {
      expect(await page.getByRole('button', { name: 'Remove' }).count()).toBe(left)
    })
  }
  await page.getByText('No provider yet').waitFor()
  await page.getByRole('combobox', { name: 'Model' }).filter({ hasText: 'No model available' }).waitFor()
  await other.close()
})

test('after a reset the app begins anew, and works without a model until one is wanted', async () => {
  const client = createNodeRpcClient(server.url, { token: server.token })
  // Logging out on the server comes before the page is opened, so that the page starts with the
  // setup and its offer to do it later.
  await client.invoke('auth:logout')
  client.destroy()
  const { page } = await openAppPage({ server, workspaceId })
  await press(page, 'Set up later')
  await press(page, 'Model')
  await page.getByRole('menuitem', { name: 'Connect a model' }).waitFor()
  // Putting the setup off has to outlast a reload: the Model button must come back, not the setup.
  await page.reload()
  await page.getByRole('button', { name: 'Model', exact: true }).waitFor()
})
