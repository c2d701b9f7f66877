/*
 * Runs the whole path of Telegram messaging in a real browser page against a running server, with
 * a local Telegram server and a model endpoint whose answers are set by the test. It connects a
 * bot, pairs a chat from the session menu, has a tool call allowed from the chat, and finally
 * removes a bot whose polling fails. The steps build on each other within one test, so their order
 * matters. The servers and the workspace are shared through variables that beforeAll fills.
 */
import { beforeAll, expect, test } from 'vitest'
import { openAppPage } from '../../../../../tests/browser/app-page'
import type { ModelEndpoint } from '../../../../../tests/model-endpoint/model-endpoint'
import { createWorkspace, startServerWithEngine } from '../../../../../tests/running-server'
import type { RunningServer } from '../../../../../tests/server-program'
import { startTelegramServer, type TelegramServer } from '../../../../../tests/telegram-server'

let telegram: TelegramServer
let model: ModelEndpoint
let server: RunningServer
let workspaceId: string

beforeAll(async () => {
  telegram = await startTelegramServer()
  // Set before the server is started below, so that the address is already in the environment when
  // it comes up.
  process.env.LUMET_TELEGRAM_API_ROOT = telegram.url
  const running = await startServerWithEngine()
  ;({ server, model } = running)
  workspaceId = await createWorkspace(server, 'Sales', ['Orders'])
  // Vitest runs the returned function once the tests are done. The server ends before the Telegram
  // server does, so it isn't left polling an address that is gone.
  return async () => {
    await running.end()
    await telegram.close()
  }
})

/**
 * Builds a new array on each call, so expect.poll sees messages that arrive while it waits.
 */
const shown = () => [...telegram.shown.values()]

test('a bot is connected, a chat paired from the session menu, and both sides see what the agent asks', async () => {
  const { page, pageErrors } = await openAppPage({ server, workspaceId })
  page.setDefaultTimeout(15_000)
  const row = page.getByRole('option', { name: 'Orders' })
  // Used twice with different results: without a bot the choice leads to the settings, and after
  // the connection it opens the pairing dialog.
  const chooseTelegram = async () => {
    await row.hover()
    await row.getByRole('button', { name: 'More' }).click()
    await page.getByRole('menuitem', { name: 'Connect Messaging' }).press('ArrowRight')
    await page.getByRole('menuitem', { name: 'Telegram' }).press('Enter')
  }
  await chooseTelegram()
  await page.getByText('Connect a Telegram bot here first.').waitFor()
  await page.getByRole('button', { name: 'Connect: Telegram' }).click()
  const save = page.getByRole('button', { name: 'Save' })
  await page.getByPlaceholder('Bot token').fill('2:wrong')
  await page.getByRole('button', { name: 'Test' }).click()
  await page.getByText('Unauthorized').waitFor()
  // A token that was refused must not be savable.
  expect(await save.isDisabled()).toBe(true)
  await page.getByPlaceholder('Bot token').fill('1:token')
  await page.getByRole('button', { name: 'Test' }).click()
  // Nothing is connected by a test.
  await page.getByText('The token works').waitFor()
  await save.click()
  await page.getByText('Bot API · Connected as @Helper_Bot').waitFor()

  await page.getByRole('button', { name: 'Back' }).click()
  await row.click()
  await chooseTelegram()
  // Takes the command just as the dialog shows it, a slash command with six digits, and sends that
  // text from the chat.
  const command = await page.getByText(/^\/pair \d{6}$/).textContent()
  telegram.write({ text: command! })
  await expect.poll(shown).toContain('✅ Paired with "Orders". You can start chatting now.')
  await page.keyboard.press('Escape')
  await row.getByTitle('Linked to a Telegram chat').waitFor()

  const shellCommand = 'echo hi > from-chat.txt'
  const toolCalls = [{ name: 'run_shell_command', arguments: { command: shellCommand } }]
  // The first answer asks for the command to be run, the second ends the turn. They have to be in
  // place before the chat message below sets the agent going.
  model.answers = [{ toolCalls }, { text: 'The file is there.' }]
  telegram.write({ text: 'write a file' })
  await page.locator('[data-panel]').getByRole('button', { name: /Allow/ }).first().waitFor()
  await expect.poll(shown).toContainEqual(expect.stringContaining(shellCommand))
  // The permission is given in the chat, and the app's own page has to go on from there.
  telegram.press('✅ Allow')
  await page.locator('[data-panel]').getByText('The file is there.').waitFor()
  await expect.poll(shown).toContain('The file is there.')
  // Answering in the chat must also take the question away in the app.
  await expect.poll(() => page.getByRole('button', { name: /Allow/ }).count()).toBe(0)

  // Somebody else has taken the bot over: what has failed can be removed.
  telegram.intercept = (method, response) => {
    // Polling alone is made to fail. Other calls, returned with false, are not answered here.
    if (method !== 'getUpdates') return false
    response.writeHead(409).end('{"ok":false,"error_code":409,"description":"Conflict: read elsewhere"}')
    return true
  }
  // A second page opened directly at the messaging settings, which leaves the first one as it was.
  const { page: settings } = await openAppPage({
    server,
    workspaceId,
    query: { route: 'settings/messaging' },
  })
  const card = settings.locator('[data-layout=settings-row]', { hasText: 'Another program uses this bot' })
  await card.getByRole('button', { name: 'More' }).click()
  await settings.getByRole('menuitem', { name: 'Disconnect' }).click()
  await settings.getByText('Bot API · Not connected').waitFor()
  expect(pageErrors).toEqual([])
}, 120_000)
