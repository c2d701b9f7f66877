/*
 * Checks the session details from end to end, with a running server and the app in a browser page:
 * files written to disk appear, and a typed name reaches the list of chats. The steps build on
 * each other; the folder closed midway must still be closed when the popover is opened again.
 */
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { mkdirSync, writeFileSync } from 'node:fs'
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
  workspaceId = await createWorkspace(server, 'Sales', ['Orders'])
  // Vitest calls a function returned from beforeAll after the tests.
  return running.end
})

test('a chat shows its files as they come, and takes the name that is typed', async () => {
  const { page } = await openAppPage({ server, workspaceId })
  const list = page.locator('[data-focus-zone="navigator"]')
  await list.getByText('Orders').click()
  const chat = page.locator('[data-panel]')
  await chat.getByRole('button', { name: 'Info' }).click()
  const files = page.getByRole('region', { name: 'Session files' })
  await files.getByText('appear here').waitFor()

  // This client only finds out the session's folder. The file is then written directly to disk, so
  // the open list has to notice it unasked.
  const client = createNodeRpcClient(server.url, { token: server.token })
  const [session] = (await client.invoke('sessions:getForWorkspace', workspaceId)) as Session[]
  client.destroy()
  const folder = session!.sessionFolderPath!
  mkdirSync(join(folder, 'data'), { recursive: true })
  writeFileSync(join(folder, 'data', 'orders.csv'), 'x'.repeat(1536))
  // Visible without a click, since the first folders to be listed start out open.
  await files.getByText('orders.csv').waitFor()
  await files.getByRole('button', { name: 'data' }).click()
  await files.getByText('orders.csv').waitFor({ state: 'detached' })

  const name = page.getByRole('textbox', { name: 'Title' })
  // The blank at the end matters: the name is sent as "Orders of", and its return must not take
  // the blank from the field before "March" follows.
  await name.fill('Orders of ')
  await list.getByText('Orders of').waitFor()
  expect(await name.inputValue()).toBe('Orders of ')
  // What was typed last is not lost by closing at once.
  await name.pressSequentially('March')
  await page.keyboard.press('Escape')
  await list.getByText('Orders of March').waitFor()
  const isFocused = (element: Element) => element === document.activeElement
  // Polled, as the focus arrives a frame after the closing.
  await expect.poll(() => chat.getByRole('textbox').evaluate(isFocused)).toBe(true)

  await chat.getByRole('button', { name: 'Info' }).click()
  // Once the folder's row is there the files have loaded, so the count of 0 below means closed,
  // not still loading.
  await files.getByRole('button', { name: 'data' }).waitFor()
  expect(await files.getByText('orders.csv').count()).toBe(0)
})
