/*
 * Drives the edit popover in a browser against a running server whose model is scripted. The tests
 * share that server and set `model.fallback` to script the replies they need. They cover an edit
 * made within the popover, a request that becomes a chat, and text that survives closing and
 * failure. Their order matters: the last one kills the server.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import { openAppPage } from '../../../../../tests/browser/app-page'
import type { ModelEndpoint } from '../../../../../tests/model-endpoint/model-endpoint'
import { createWorkspace, startServerWithEngine } from '../../../../../tests/running-server'
import type { RunningServer } from '../../../../../tests/server-program'
import { routes } from '../../navigation/routes'
import { buildEditPrompt } from './edit-prompt'

/**
 * Lies in the home folder of whoever runs the tests, and the setup overwrites it.
 */
const FILE = join(homedir(), '.lumet-dadud', 'preferences.json')

let server: RunningServer
let model: ModelEndpoint
let workspaceId: string

beforeAll(async () => {
  mkdirSync(join(FILE, '..'), { recursive: true })
  // Written before the server starts, so the notes are there from the beginning.
  writeFileSync(FILE, '{"notes":"I like long answers"}')
  const running = await startServerWithEngine()
  ;({ server, model } = running)
  workspaceId = await createWorkspace(server, 'Sales')
  // Vitest runs a function returned from `beforeAll` as the teardown.
  return running.end
})

test('an agent changes the file in the popover, and the page shows it', async () => {
  // Answers by the shape of the request: one without tools gets a title, one that ends in a tool
  // result gets the closing words, and any other changes the file and asks to read it.
  model.fallback = ({ messages, tools }) => {
    if (!tools) return { text: 'A title' }
    if (messages.at(-1)!.role === 'tool') return { text: 'You now like short answers.' }
    // The script itself writes the change; the tool call after it only reads the file.
    writeFileSync(FILE, readFileSync(FILE, 'utf8').replace('long', 'short'))
    return { text: 'Reading.', toolCalls: [{ name: 'read_file', arguments: { file_path: FILE } }] }
  }
  const { page, pageErrors } = await openAppPage({
    server,
    workspaceId,
    query: { route: 'settings/preferences' },
  })
  await page.getByRole('button', { name: 'Edit: Notes' }).click()
  const box = page.getByRole('dialog', { name: 'Edit' })
  // It grows as it appears.
  await box.evaluate((element) => Promise.all(element.getAnimations().map(({ finished }) => finished)))
  const { x, y, width, height } = (await box.boundingBox())!
  // The resize handle reaches 8 pixels past the corner and 16 inside it, so the corner itself is a
  // point to grab.
  await page.mouse.move(x + width, y + height)
  await page.mouse.down()
  // Small enough to stay above the least size: the width goes from 400 to 360, where 300 is the
  // limit.
  await page.mouse.move(x + width - 40, y + height - 60, { steps: 4 })
  await page.mouse.up()
  // Its corner went along with the pointer, and nothing else of it.
  await expect
    .poll(async () => Object.values((await box.boundingBox())!).map(Math.round))
    .toEqual([x, y, width - 40, height - 60].map(Math.round))
  await page.getByRole('textbox', { name: 'What would you like to change?' }).fill('Short answers')
  await page.keyboard.press('Enter')
  await page.getByText('You now like short answers.').waitFor()
  // Skips requests without tools, such as the one for a title, which needn't hold the file's path.
  const asked = JSON.stringify(model.requests.find(({ tools }) => tools))
  expect(asked).toContain(`<file>${FILE}</file>`)
  // The path went to the model, but the chat shows none of the markup around it.
  expect(await page.getByText('<file>').count()).toBe(0)

  // Closes the box only because the agent has finished; while it works, Escape is held back.
  await page.keyboard.press('Escape')
  await page.getByText('I like short answers').waitFor()
  await page.getByRole('button', { name: 'All sessions' }).click()
  // The popover's session was created hidden, so the list stays empty.
  expect(await page.getByRole('option').count()).toBe(0)
  expect(pageErrors).toEqual([])
})

test('a longer task becomes a chat that shows the request as a label', async () => {
  model.fallback = ({ tools }) => ({ text: tools ? 'Which tracker is it?' : 'A title' })
  const { page } = await openAppPage({ server, workspaceId })
  // Built by hand, with the same calls that `EditPanel` makes for a chat, so no popover is needed
  // here.
  const context = { label: 'Add a source', filePath: '/w/sources' }
  const { prompt, badges } = buildEditPrompt(context, 'Connect my tracker', 'New source')
  const route = routes.action.newSession({ input: prompt, badges, send: true, workdir: 'none' })
  await page.getByRole('button', { name: 'All sessions' }).waitFor()
  // The function runs in the page and can't see this scope, so the route is passed in as an
  // argument.
  await page.evaluate((route) => {
    dispatchEvent(new CustomEvent('lumet-agent-navigate', { detail: { route } }))
  }, route)
  await page.getByText('Which tracker is it?').first().waitFor()
  const message = page.locator('[data-panel]').getByText('Connect my tracker').first()
  // The label stands where the edit context was, and the user's own words follow it.
  expect(await message.innerText()).toMatch(/^New source\s*Connect my tracker$/)
})

test('what was written stays when the popover is closed, and when no chat can begin', async () => {
  const { page } = await openAppPage({ server, workspaceId, query: { route: 'sources' } })
  await page.getByRole('button', { name: 'Add source' }).last().click()
  const field = page.getByRole('textbox', { name: 'What would you like to add?' })
  await field.fill('Connect my tracker')
  await page.keyboard.press('Escape')
  // Waits until the old field is gone, so that the value read below comes from a newly mounted
  // form.
  await field.waitFor({ state: 'detached' })
  await page.getByRole('button', { name: 'Add source' }).last().click()
  expect(await field.inputValue()).toBe('Connect my tracker')
  // With no server the chat can't begin, and the rejection must show as an alert with the text
  // still in the field.
  await server.end('SIGKILL')
  await page.keyboard.press('Enter')
  await page.getByRole('dialog').getByRole('alert').waitFor()
  expect(await field.inputValue()).toBe('Connect my tracker')
})
