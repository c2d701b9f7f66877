/*
 * Drives the forms for remote workspaces and the dialog for sending chats in a real browser page.
 * Each test opens the same gallery sample anew, so none depends on what another left behind. The
 * made-up server addresses stand for different answers: none at all, one workspace, several, or an
 * empty server.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { openGalleryPage } from '../../../../../tests/browser/app-page'

const open = () => openGalleryPage({ sample: 'remote-workspaces' })
/**
 * Fills in the form and starts the connection test, but doesn't wait for its result; the caller
 * has to wait for the text it expects before going on.
 */
const fillServer = async (page: Page, url: string) => {
  const form = page.getByRole('region', { name: 'Add' })
  await form.getByLabel('Server URL').fill(url)
  await form.getByLabel('Token').fill('secret')
  await form.getByRole('button', { name: 'Test Connection' }).click()
  return form
}
/**
 * The sample writes what was made into this element as JSON, which the tests read instead of
 * calling the app.
 */
const made = (page: Page) => page.locator('output')

test('a workspace of a server is added: its only one, a chosen one, or a new one', async () => {
  const { page, pageErrors } = await open()
  let form = await fillServer(page, 'wss://nowhere.example')
  await form.getByText('No server answers there').waitFor()
  // Without exact, the name would match as a part of others, such as "Test Connection".
  expect(await form.getByRole('button', { name: 'Connect', exact: true }).isDisabled()).toBe(true)

  form = await fillServer(page, 'wss://far.example')
  await form.getByText('Connected — v2.1.0').waitFor()
  await form.getByRole('button', { name: 'Connect', exact: true }).click()
  const server = { url: 'wss://far.example', token: 'secret', remoteWorkspaceId: 'sales' }
  // Polled, as the result comes some time after the press. With only one workspace on the server,
  // none has to be chosen, and its name also gives the folder: "Sales" lands in sales-remote.
  await expect
    .poll(() => made(page).textContent())
    .toBe(JSON.stringify(['/home/ana/sales-remote', 'Sales', server]))

  form = await fillServer(page, 'wss://two.example')
  // Several workspaces bring up a choice, and the name and folder follow the one picked.
  await form.getByRole('combobox').click()
  await page.getByRole('option', { name: 'Stock' }).click()
  await form.getByRole('button', { name: 'Connect', exact: true }).click()
  await expect.poll(() => made(page).textContent()).toContain('"/home/ana/stock","Stock"')

  form = await fillServer(page, 'wss://empty.example')
  await form.getByText('no workspaces yet').waitFor()
  // The blanks around the name are there on purpose: the result below must hold "Returns" without
  // them.
  await form.getByLabel('Workspace name').fill(' Returns ')
  await form.getByRole('button', { name: 'Create and Connect' }).click()
  // The id comes from the server that made the workspace, not from the name typed in.
  await expect.poll(() => made(page).textContent()).toMatch(/"Returns",.*"remoteWorkspaceId":"made-there"/)
  // Nothing is left of the test of another address.
  await form.getByLabel('Server URL').fill('wss://empty.example/')
  // The address differs only by a slash at the end, and even that must take the earlier result
  // away.
  expect(await form.getByText('Connected').count()).toBe(0)
  expect(pageErrors).toEqual([])
})

test('a lost server is asked again first, and says why it can’t be used', async () => {
  const { page } = await open()
  const form = page.getByRole('region', { name: 'Reconnect' })
  const reconnect = form.getByRole('button', { name: 'Reconnect' })
  // Reconnecting stays barred until the connection has been tested.
  expect(await reconnect.isDisabled()).toBe(true)
  await form.getByRole('button', { name: 'Test Connection' }).click()
  await reconnect.click()
  await form.getByRole('alert').getByText('Timed out').waitFor()
  await form.getByLabel('Server URL').fill('wss://empty.example')
  await form.getByRole('button', { name: 'Test Connection' }).click()
  await reconnect.click()
  // A server that answers isn't enough: it must also hold the workspace that was lost.
  await form.getByText('does not have the workspace “Far shop”').waitFor()
})

test('chats are sent one by one; the notice counts what did not arrive', async () => {
  const { page } = await open()
  await page.getByRole('button', { name: 'Send two chats' }).click()
  const dialog = page.getByRole('dialog')
  // A workspace out of reach can't be picked as the target; the state may take a moment to arrive,
  // hence the poll.
  await expect.poll(() => dialog.getByRole('button', { name: 'Lost shop' }).isDisabled()).toBe(true)
  await dialog.getByRole('button', { name: 'Far shop' }).click()
  await dialog.getByRole('button', { name: 'Send', exact: true }).click()
  // One of the two chats fails with a reason, and the notice also counts the one that had arrived
  // before it.
  await page.getByText('Sessions not sent: 1').waitFor()
  await page.getByText('The session is at work').waitFor()
  await page.getByText('Sent before that: 1').waitFor()
  // What has arrived is not sent again.
  await dialog.getByRole('button', { name: 'Send', exact: true }).click()
  // The second try sends just the chat that failed, and it fails again: two notices now say 1 not
  // sent. Only the first one mentions a chat sent before, so that text still stands once.
  await expect.poll(() => page.getByText('Sessions not sent: 1').count()).toBe(2)
  expect(await page.getByText('Sent before that: 1').count()).toBe(1)
})
