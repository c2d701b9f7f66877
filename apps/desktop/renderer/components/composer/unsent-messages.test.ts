/*
 * Drives the app's page against a running server with a scripted model, and checks that texts,
 * pictures and edits outlast a killed server, a reload and Stop. The tests share one server, one
 * page and its chats, and have to run in order: the first leaves an unsent message in Orders, the
 * second sends it, and the last one edits it.
 */
import { readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { Locator, Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { openAppPage } from '../../../../../tests/browser/app-page'
import type { ModelEndpoint } from '../../../../../tests/model-endpoint/model-endpoint'
import { createWorkspace, startServerWithEngine, type Running } from '../../../../../tests/running-server'

/**
 * The first test puts the restarted server in here, so later tests have to read running.server
 * anew.
 */
let running: Running & { model: ModelEndpoint }
let page: Page
let field: Locator

beforeAll(async () => {
  // Requests that bring tools are answered as the agent's, the others with a title.
  running = await startServerWithEngine({ fallback: ({ tools }) => ({ text: tools ? 'Seen.' : 'A title' }) })
  const workspaceId = await createWorkspace(running.server, 'Sales', ['Orders', 'Returns'])
  ;({ page } = await openAppPage({ server: running.server, workspaceId, hasClock: true }))
  field = page.locator('[data-tutorial="chat-input"]')
  // Vitest calls a function that beforeAll returns once the tests are done.
  return running.end
})

/**
 * Waits for the heading, so that the next step doesn't type into the chat shown before.
 */
async function open(name: string): Promise<void> {
  await page.locator('[data-focus-zone="navigator"]').getByText(name).click()
  await page.locator('[data-panel] h1', { hasText: name }).waitFor()
}

/** A chat whose messages were never read has no composer while the server is away. */
async function openAndRead(name: string): Promise<void> {
  await open(name)
  await page.evaluate(async () => {
    const sessions = await window.desktopApi.getSessions()
    await Promise.all(sessions.map(({ id }) => window.desktopApi.getSessionMessages(id)))
  })
}

async function write(text: string): Promise<void> {
  await field.click()
  await page.keyboard.type(text)
}

/** A text that comes while the field has the focus has a line break behind it, which doesn't show. */
const justText = (text: string) => new RegExp(`^${text}\\n?$`)

/** The page waits two minutes for a server that is away. */
async function giveUpWaiting(failures: number): Promise<void> {
  // Each poll moves the page's clock on by a minute, so no real minutes pass. Counting starts at
  // zero: for 2 failures it looks at index 1, and the notice of the first failure can't end the
  // wait.
  const isShown = async () => {
    await page.clock.fastForward(60_000)
    return page
      .getByText('Failed to send message')
      .nth(failures - 1)
      .isVisible()
  }
  await expect.poll(isShown).toBe(true)
}

async function attachPicture(): Promise<void> {
  const buffer = Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
    'base64',
  )
  await page.locator('input[type=file]').setInputFiles({ name: 'dot.png', mimeType: 'image/png', buffer })
  // An Enter before the picture is in the form would send the text without it.
  await page.locator('form').getByAltText('dot.png').waitFor()
}

test('what could not be sent or saved while the server was away is still there', async () => {
  const { server, restart } = running
  await openAndRead('Returns')
  await openAndRead('Orders')
  // SIGKILL can't be handled, so the server gets no chance to save or say goodbye.
  await server.end('SIGKILL')
  await write('Look at this')
  await page.keyboard.press('Enter')
  await giveUpWaiting(1)
  await page.getByText('Orders (The server cannot be reached)').waitFor()
  await attachPicture()
  await page.keyboard.press('Enter')
  await giveUpWaiting(2)
  await page.getByRole('button', { name: 'New chat' }).first().click()
  await write('Something new')
  await page.keyboard.press('Enter')
  await page.getByText('Something went wrong').waitFor()
  expect(await field.textContent()).toBe('Something new')
  await open('Returns')
  // Typed but not sent: this is the draft that couldn't be saved.
  await write('Count them')

  // Same port and token as before, so the open page can connect again without a reload.
  running.server = await restart({
    LUMET_RPC_PORT: new URL(server.url).port,
    LUMET_SERVER_TOKEN: server.token,
  })
  await page.getByRole('button', { name: 'Send message' }).waitFor()
  // The draft has to be on disk before the reload, which ends the page that holds it.
  await expect
    .poll(() => readFileSync(join(homedir(), '.lumet-dadud/drafts.json'), 'utf8'))
    .toContain('Count them')
  await page.reload()
  await field.filter({ hasText: justText('Count them') }).waitFor()
  await open('Orders')
  await page.getByAltText('dot.png').waitFor()
  expect(await field.textContent()).toBe('Look at this')

  await page.getByRole('button', { name: 'New chat' }).first().click()
  await field.filter({ hasText: justText('Something new') }).waitFor()
  // Another window of the workspace goes on with it once this one is closed.
  await page.evaluate(() => sessionStorage.clear())
  await page.reload()
  await field.filter({ hasText: 'Something new' }).waitFor()
  // The next test begins here, and its first Enter sends what Orders still holds.
  await open('Orders')
})

test('Stop gives back what waits for its turn, with its pictures, and the next key types behind it', async () => {
  // The text is cut before each space into "word", " word" and so on, a hundred pieces with the
  // last blank. The delay between them keeps the agent busy while the next message is written.
  running.model.fallback = ({ tools }) => ({
    text: tools ? 'word '.repeat(99).split(/(?= )/) : 'A title',
    pieceDelay: 200,
  })
  await field.click()
  await page.keyboard.press('Enter')
  await page.getByText('word word').waitFor()
  await write('And this')
  await attachPicture()
  await field.click()
  await page.keyboard.press('Enter')
  await page.getByRole('listitem').filter({ hasText: 'And this' }).waitFor()
  // The first press leads into the conversation, and only a second one would stop the agent.
  await page.keyboard.press('Escape')
  await page.locator('[data-transcript]:focus').waitFor()
  await page.getByRole('button', { name: 'Stop response' }).click()
  await field.filter({ hasText: 'And this' }).waitFor()
  // There is no click before this: it arrives only if Stop has put the focus into the field, with
  // the caret behind the text.
  await page.keyboard.type('!')
  await field.filter({ hasText: justText('And this!') }).waitFor()
  await page.locator('form').getByAltText('dot.png').waitFor()
})

test('Stop gives back the first message of a chat that is still being made', async () => {
  const { pid } = running.server
  await page.getByRole('button', { name: 'New chat' }).first().click()
  await page.getByText('What can I do for you?').waitFor()
  await field.fill('Not yet')
  // Halts the server without ending it, so the new chat can't be finished before Stop is pressed.
  process.kill(pid, 'SIGSTOP')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Stop response' }).click()
  process.kill(pid, 'SIGCONT')
  await field.filter({ hasText: 'Not yet' }).waitFor()
  // Checked after the server goes on, when it could still have passed the message to the model.
  expect(JSON.stringify(running.model.requests)).not.toContain('Not yet')
  await open('Orders')
})

test('a changed message that could not be saved can be changed further, and shows whom it mentions', async () => {
  const message = page.locator('[data-turn]').filter({ hasText: 'Look at this' })
  await message.hover()
  const edit = message.getByRole('button', { name: 'Edit message' })
  await edit.click()
  await page.keyboard.press('Escape')
  // Or the next message would be written into the old one.
  await field.and(page.locator(':focus')).waitFor()
  // Opened by key, the editor gives the focus back to its button on Escape; after a click it went
  // to the composer.
  await edit.press('Enter')
  await page.keyboard.press('Escape')
  await edit.and(page.locator(':focus')).press('Enter')
  await page.keyboard.type(' [file:/tmp/sales.csv] again')
  await open('Returns')
  await open('Orders')
  // What is typed at once goes into the composer.
  await field.and(page.locator(':focus')).waitFor()
  // Changes the message behind the open editor's back. Which session holds it isn't known here, so
  // all are searched.
  await page.evaluate(async () => {
    const api = window.desktopApi
    for (const { id } of await api.getSessions()) {
      const { messages = [] } = (await api.getSessionMessages(id)) ?? {}
      const { id: messageId } = messages.findLast(({ content }) => content.startsWith('Look at this')) ?? {}
      if (messageId)
        await api.sessionCommand(id, { type: 'updateMessageContent', messageId, content: 'Look here' })
    }
  })
  await message.getByRole('textbox').press('Enter')
  await page.getByText('Somebody has changed it meanwhile: “Look here”').waitFor()
  // No test that needs a server can follow this one.
  await running.server.end('SIGKILL')
  await message.getByRole('textbox').press('Enter')
  // Index 1 asks for a second notice, so one left from the conflict above isn't enough.
  await page.getByText('The message could not be changed').nth(1).waitFor()
  // The mention has to show as a name: the typed "/sales.csv] again" wouldn't match, as the
  // pattern wants a blank before the name and none of the brackets behind it.
  expect(await message.getByRole('textbox').textContent()).toMatch(/^Look at this.* sales\.csv again\s*$/)
})
