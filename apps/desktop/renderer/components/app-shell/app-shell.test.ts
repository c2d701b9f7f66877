/*
 * Starts a real server program, fills it over RPC with one workspace and three sessions, and opens
 * the app page against it at two widths. For each width it saves a screenshot and logs the page's
 * console output, address and errors. The setup hook fills the variables that the test and the
 * teardown share.
 */
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openAppPage } from '../../../../../tests/browser/app-page'
import { buildServerProgram, startServerProgram, type RunningServer } from '../../../../../tests/server-program'

let program: Awaited<ReturnType<typeof buildServerProgram>>
let server: RunningServer
let workspaceId: string
const names = ['Revenue', 'Churn', 'Margins']

beforeAll(async () => {
  program = await buildServerProgram()
  server = await startServerProgram(program.programPath)
  const client = createNodeRpcClient(server.url, { token: server.token })
  await client.invoke('onboarding:deferSetup')
  ;({ id: workspaceId } = (await client.invoke('server:createWorkspace', 'Sales')) as { id: string })
  // Each creation is awaited before the next, so the sessions come into being in the order of the
  // names.
  for (const name of names) {
    const { id } = (await client.invoke('sessions:create', workspaceId, { name })) as Session
    void id
  }
  client.destroy()
})

afterAll(async () => {
  // The process has to end before the program that it runs from is removed.
  await server.end('SIGKILL')
  program.remove()
})

test('look', async () => {
  // Each width gets a page and a picture of its own: look-1400.png and look-600.png.
  for (const width of [1400, 600]) {
    const { page, pageErrors } = await openAppPage({ server, workspaceId, width })
    page.on('console', (m) => console.log(m.type(), m.text()))
    await page.waitForTimeout(2500)
    await page.screenshot({ path: `/tmp/sh/look-${width}.png` })
    console.log(page.url(), pageErrors)
  }
  expect(1).toBe(1)
})
