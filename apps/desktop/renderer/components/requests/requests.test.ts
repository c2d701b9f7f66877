/*
 * Drives the request cards in a real browser, with two windows on the same chat and a model
 * endpoint whose replies are set here. A message typed by a test makes the model call a tool, the
 * card appears in both windows, and the outcome is read from the page, the model's requests or a
 * file on disk. The tests share server, windows, drafts and that file, and must run in this order.
 */
import { existsSync, rmSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { openAppPage } from '../../../../../tests/browser/app-page'
import type { ModelEndpoint } from '../../../../../tests/model-endpoint/model-endpoint'
import { createWorkspace, startServerWithEngine } from '../../../../../tests/running-server'
import type { RunningServer } from '../../../../../tests/server-program'

/**
 * Its existence is the proof that the command ran.
 */
const file = join(homedir(), 'made-by-the-agent')
const command = `touch '${file}'`
const makeFile = { name: 'run_shell_command', arguments: { command, description: 'Make a file' } }

const questions = [
  {
    header: 'Period',
    question: 'Which **month**?',
    // Models repeat themselves.
    options: [{ label: 'March' }, { label: 'April' }, { label: 'March' }],
  },
  {
    header: 'Regions',
    question: 'Where?',
    multiSelect: true,
    options: [{ label: 'North' }, { label: 'South' }],
  },
]

const askQuestions = { name: 'ask_user_question', arguments: { questions } }

let server: RunningServer
let model: ModelEndpoint
let windows: Page[]

beforeAll(async () => {
  const running = await startServerWithEngine({
    fallback: ({ messages, tools }) => {
      // The turn ends here once the last message is a tool's result, or the model would call tools
      // forever. A request that offers no tools gets plain text as well.
      if (!tools || messages.at(-1)?.role !== 'user') return { text: 'All done.' }
      // The user's words choose the tool: "Ask me" brings the questions, anything else the
      // command.
      const isQuestion = JSON.stringify(messages.at(-1)).includes('Ask me')
      return { toolCalls: [isQuestion ? askQuestions : makeFile] }
    },
  })
  ;({ server, model } = running)
  const workspaceId = await createWorkspace(server, 'Sales', ['Orders', 'Returns'])
  // Both windows open the same chat, so a request can be seen in one and answered in the other.
  windows = await Promise.all(
    [0, 1].map(async () => {
      const { page } = await openAppPage({ server, workspaceId, hasClock: true })
      await page.locator('[data-focus-zone="navigator"]').getByText('Orders').click()
      return page
    }),
  )
  // Vitest calls a function returned from here once the tests are done, which shuts down what was
  // started.
  return running.end
})

const cardOf = (page: Page) => page.getByRole('region', { name: 'Permission required' })
/** A press that comes too soon counts as one for what stood there before. */
const takesPresses = (page: Page) => cardOf(page).getByRole('button', { name: 'Deny' }).click({ trial: true })
const composerOf = (page: Page) => page.locator('[data-tutorial="chat-input"]')

/**
 * Adds to whatever the composer already holds, so a draft left by an earlier test would be sent
 * along.
 */
async function ask(page: Page, text: string): Promise<void> {
  await composerOf(page).click()
  await page.keyboard.type(text)
  await page.keyboard.press('Enter')
}

test('a command runs once the user agrees, which the keys of a typist never do', async () => {
  const [page, other] = windows as [Page, Page]
  await ask(page, 'Make the file')
  // The card comes in the middle of it.
  await page.keyboard.type('Thanks for all of this', { delay: 50 })
  // The typing takes about 1.1 seconds, 22 keys at 50 ms each. What was typed must survive as a
  // draft, which the end of this test checks.
  await cardOf(page).getByText(command).waitFor()
  await takesPresses(page)
  // Without a pause the keys would still belong to what was being typed.
  await page.waitForTimeout(700)
  // The focus is on no button, so none of these keys may count as an answer.
  for (const key of ['Enter', 'Space', 'y', 'Enter']) await page.keyboard.press(key)
  await cardOf(other).getByText(command).waitFor()
  expect(existsSync(file)).toBe(false)
  await page.getByRole('option', { name: 'Waiting for your answer' }).waitFor()

  // Who comes back to the chat by a click is at the card, and not in the list, where keys rename and delete.
  await page.getByRole('button', { name: 'New chat' }).first().click()
  // Stops the page's timers before the card is drawn anew, so that its 500 ms of settling pass
  // only as the test lets them.
  await page.clock.pauseAt(Date.now() + 1000)
  await page.locator('[data-focus-zone="navigator"]').getByText('Orders').click()
  await cardOf(page).and(page.locator(':focus')).waitFor()

  // 300 of the 500 ms are over: the card has its focus but still swallows presses.
  await page.clock.runFor(300)
  // A quick Tab is at the first button, which takes no press that was meant for what stood here before.
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await page.clock.resume()
  // Waits until the card has settled. The file's absence then shows that the early Enter was
  // dropped and not merely delayed.
  await takesPresses(page)
  expect(existsSync(file)).toBe(false)
  // The focus is still on the button that ignored the first Enter; now the same key allows the
  // command.
  await page.keyboard.press('Enter')
  await page.getByText('All done.').waitFor()
  await cardOf(page).waitFor({ state: 'detached' })
  // One answer closes the card in both windows.
  await cardOf(other).waitFor({ state: 'detached' })
  expect(existsSync(file)).toBe(true)
  await composerOf(page).and(page.locator(':focus')).waitFor()
  await page.keyboard.type('!')
  await expect.poll(() => composerOf(page).textContent()).toBe('Thanks for all of this!')
})

test('a refused command does not run, and one that is always allowed asks once', async () => {
  const [, page] = windows as [Page, Page]
  // Counts over the whole chat, where the first test has left one reply. Hence the refusal leads
  // to 2, not 1.
  const count = () => page.getByText('All done.').count()
  // Throws if the file is missing, so this test relies on the first one having made it.
  rmSync(file)
  await ask(page, 'Again')
  await cardOf(page).getByRole('button', { name: 'Deny' }).click()
  await expect.poll(count).toBe(2)
  expect(existsSync(file)).toBe(false)

  await ask(page, 'And again')
  await cardOf(page).getByRole('button', { name: 'Always allow' }).click()
  await expect.poll(count).toBe(3)
  // Removed once more, so that its return proves a new run, this time with nobody pressing a
  // button.
  rmSync(file)
  await ask(page, 'Once more')
  await expect.poll(count).toBe(4)
  expect(existsSync(file)).toBe(true)
})

test('the agent gets the answers to all its questions, also to those begun before a look elsewhere', async () => {
  const [page] = windows as [Page]
  // Clears the draft that the first test left in this window.
  await composerOf(page).fill('')
  await ask(page, 'Ask me')
  await page.getByRole('radio').first().focus()
  // The group's name is the question without its Markdown, whereas the model later gets the
  // asterisks back.
  const months = page.getByRole('radiogroup', { name: 'Which month?' })
  const april = months.getByRole('radio', { name: 'April' })
  // The limit of nine presses ends the loop should April never be reached; the next steps would
  // then fail.
  for (let i = 0; i < 9 && !(await april.isChecked()); i++) await page.keyboard.press('ArrowDown')
  const submit = page.getByRole('button', { name: 'Submit' })
  // Submitting is not offered while the first question is on show.
  expect(await submit.count()).toBe(0)
  // Leaves the chat and returns, which draws the card anew; April must still be picked.
  await page.getByRole('button', { name: 'New chat' }).first().click()
  await page.locator('[data-focus-zone="navigator"]').getByRole('option').first().click()
  // As Enter does in forms, it goes on to the next question instead of taking the answer back.
  await april.press('Enter')
  // The second question takes several answers and so has checkboxes. No radio left means that the
  // card has moved on.
  expect(await page.getByRole('radio').count()).toBe(0)
  // Where the keyboard goes on: the second answer of the second question.
  await page.keyboard.press('Tab')
  await page.keyboard.press('Tab')
  await page.keyboard.press('Space')
  expect(await page.getByRole('checkbox', { name: 'South' }).isChecked()).toBe(true)
  await page.getByRole('textbox', { name: 'Other' }).fill('the islands ')
  await submit.click()
  // The tool's result is the last message of the latest request. It pairs each question with its
  // answer, and the space typed after "islands" is gone.
  await expect
    .poll(() => model.requests.at(-1)!.messages.at(-1)!.content)
    .toBe('Which **month**?\nApril\n\nWhere?\nSouth, the islands')
})

test('an answer that is being written when another window answers goes on in the composer, and is not sent by half', async () => {
  const [page, other] = windows as [Page, Page]
  await ask(page, 'Ask me')
  await page.getByRole('textbox', { name: 'Other' }).click()
  // Not awaited yet: 100 keys at 50 ms take about five seconds, in which the other window cancels
  // the request.
  const typing = page.keyboard.type(`${'North '.repeat(15)}\nnot South`, { delay: 50 })
  await other.getByRole('button', { name: 'Cancel' }).click()
  await typing
  // The end of the text must arrive in the composer with its line break, where Enter would
  // otherwise have sent the first half.
  await expect.poll(() => composerOf(page).innerText()).toMatch(/North\s*\nnot South$/)
  await composerOf(page).fill('')
})

test('a chat that fits in beside the composer only keeps its place when that comes back', async () => {
  const [page] = windows as [Page]
  await page.getByRole('button', { name: 'New chat' }).first().click()
  await ask(page, 'Ask me')
  const cancel = page.getByRole('button', { name: 'Cancel' })
  // A trial click presses nothing, but waits until the card takes presses.
  await cancel.click({ trial: true })
  const transcript = page.locator('[data-transcript]')
  const size = page.viewportSize()!
  let { height } = size
  // Shrinks the window by 20 pixels at a time until the chat has at least 40 to scroll beside the
  // card.
  while ((await transcript.evaluate((chat) => chat.scrollHeight - chat.clientHeight)) < 40)
    await page.setViewportSize({ ...size, height: (height -= 20) })
  await transcript.evaluate((chat) => chat.scrollTo(0, chat.scrollHeight))
  const { fallback } = model
  // The delay keeps the reply from growing the chat while its position is measured.
  model.fallback = ({ tools }) => (tools ? { text: 'Never mind.', delay: 3000 } : { text: 'A title' })
  // Starts before the click, so that no frame is missed, and keeps the greatest distance from the
  // end seen in 60 frames. A jump that is put right a moment later still shows up.
  const hidden = transcript.evaluate(async (chat) => {
    let most = 0
    for (let frame = 0; frame < 60; frame++) {
      await new Promise(requestAnimationFrame)
      most = Math.max(most, chat.scrollHeight - chat.scrollTop - chat.clientHeight)
    }
    return most
  })
  await cancel.click()
  expect(await hidden).toBeLessThan(20)
  await page.getByText('Never mind.').first().waitFor()
  // The endpoint and the window are shared, so the next test needs both as they were.
  model.fallback = fallback
  await page.setViewportSize(size)
})

test('a card takes no focus from the panel where one works, when a narrow window becomes wide', async () => {
  const [page] = windows as [Page]
  await ask(page, 'Ask me')
  await page.getByRole('radio').first().waitFor()
  const list = page.locator('[data-focus-zone="navigator"]')
  await list.getByText('Returns').click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Open in new panel' }).click()
  const focused = page.locator('[data-panel=focused]')
  await focused.getByRole('heading', { name: 'Returns' }).waitFor()
  // What is typed next is a message, not keys of the list.
  await focused.locator('[role=textbox]:focus').waitFor()
  const size = page.viewportSize()!
  // At this width the chat with the questions is no longer drawn, and its card is gone.
  await page.setViewportSize({ ...size, width: 600 })
  await page.getByRole('radio').first().waitFor({ state: 'detached' })
  // With the focus on nothing, the returning card finds no field in use that would hold it back.
  await page.evaluate(() => (document.activeElement as HTMLElement).blur())
  await page.setViewportSize(size)
  await page.getByRole('radio').first().waitFor()
  // The card is there again, yet the panel with the focus must still be the one opened last.
  expect(await focused.getByRole('heading').first().textContent()).toBe('Returns')
})
