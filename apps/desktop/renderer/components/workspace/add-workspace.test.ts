/*
 * Drives the app's page in a browser against a running server to check how workspaces come into
 * being. The tests share that server and the workspace Sales made before them, and each opens a
 * page of its own. The first two go through the interface, while the last creates its workspace
 * over RPC from a prepared folder.
 */
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import { openAppPage } from '../../../../../tests/browser/app-page'
import { createWorkspace, startServer } from '../../../../../tests/running-server'
import type { RunningServer } from '../../../../../tests/server-program'

let server: RunningServer
let workspaceId: string

beforeAll(async () => {
  const running = await startServer()
  server = running.server
  workspaceId = await createWorkspace(server, 'Sales')
  // Vitest runs a function returned from beforeAll as the teardown, so the server outlives all
  // tests here.
  return running.end
})

test('a user makes a workspace under a free name, and the window shows it', async () => {
  const { page, pageErrors } = await openAppPage({ server, workspaceId })
  const press = (name: string) => page.getByRole('button', { name }).click()
  await press('Add workspace')
  await press('Create new')
  await page.getByLabel('Name').fill('Sales')
  // Sales exists since beforeAll. The message is awaited first because isDisabled, on the next
  // line, reads the state once and does not wait.
  await page.getByText('A workspace named "sales" already exists').waitFor()
  expect(await page.getByRole('button', { name: 'Create' }).isDisabled()).toBe(true)
  await page.getByLabel('Name').fill('Stock 2')
  await page.keyboard.press('Enter')
  await page.locator('[aria-current]', { hasText: 'Stock 2' }).waitFor()
  // One writes at once.
  await expect.poll(() => page.locator('[data-tutorial="chat-input"]:focus').count()).toBe(1)
  // The folder's name is derived from the typed one: 'Stock 2' becomes stock-2. The check needs
  // the test and the server to have the same home directory.
  expect(existsSync(join(homedir(), '.lumet-dadud', 'workspaces', 'stock-2', 'config.json'))).toBe(true)

  // The window shows Stock 2 at this point, so a new chat under Sales must also move the window to
  // Sales.
  const sales = page.getByRole('region', { name: 'Sales' })
  await sales.getByText('Sales').hover()
  await sales.getByRole('button', { name: 'New chat' }).click()
  await page.locator('section [aria-current]', { hasText: 'Sales' }).waitFor()
  expect(pageErrors).toEqual([])
})

test('a window without a workspace lets the user choose one of the server, or make one there', async () => {
  const { page, pageErrors } = await openAppPage({ server })
  await page.getByRole('button', { name: 'Sales' }).waitFor()
  await page.getByLabel('Name of a new workspace').fill(' Returns ')
  await page.keyboard.press('Enter')
  await page.locator('[aria-current]', { hasText: 'Returns' }).waitFor()
  expect(pageErrors).toEqual([])
})

test('what a folder from elsewhere brings waits for an answer, which is asked for once', async () => {
  const folder = join(homedir(), 'repository')
  // A folder inside sources is enough to bring up the question; it can stay empty.
  mkdirSync(join(folder, 'sources', 'shop'), { recursive: true })
  writeFileSync(join(folder, 'config.json'), JSON.stringify({ id: 'ws_00000000', name: 'Repository' }))
  const client = createNodeRpcClient(server.url, { token: server.token })
  // The id is taken from the server's answer, not from the config written above.
  const { id } = (await client.invoke('workspaces:create', folder, 'Repository')) as { id: string }
  client.destroy()
  const { page } = await openAppPage({ server, workspaceId: id })
  await page.getByRole('dialog', { name: '“Repository” brings sources' }).waitFor()
  await page.getByRole('button', { name: 'Use them' }).click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await page.reload()
  // count does not wait. Without a sign that the page has loaded, zero dialogs could just mean
  // that it is too early.
  await page.locator('[data-tutorial="chat-input"]').waitFor()
  expect(await page.getByRole('dialog').count()).toBe(0)
})
