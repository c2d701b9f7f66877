/*
 * Runs the app's page in a browser against a server whose engine answers with a fixed text that
 * links a Markdown file and an SVG. The test walks through the preview beside the chat in one
 * sequence: open, scroll and close by keyboard, then a picture redrawn on disk, a file deleted and
 * written again, and last what Escape closes. Later steps build on the files and the focus that
 * earlier ones leave behind.
 */
import { rmSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { openAppPage } from '../../../../../tests/browser/app-page'
import { createWorkspace, startServerWithEngine } from '../../../../../tests/running-server'

test('a file that an answer names is read, and left again, by keyboard alone', async () => {
  // The name is not ASCII, so the link carries it percent-encoded and it must be decoded again to
  // find the file.
  const notes = join(homedir(), '说明.md')
  // The 200 paragraphs give PageDown something to scroll.
  writeFileSync(notes, `# Notes\n\n${'A line.\n\n'.repeat(200)}`)
  const chart = join(homedir(), 'chart.svg')
  const text = `See [the notes](${encodeURI(notes)}#later) and [the chart](${chart}).`
  const { server, end } = await startServerWithEngine({ fallback: () => ({ text }) })
  onTestFinished(end)
  const { page } = await openAppPage({ server, workspaceId: await createWorkspace(server, 'Sales', []) })
  await page.locator('[data-tutorial="chat-input"]').click()
  await page.keyboard.type('Where?')
  await page.keyboard.press('Enter')

  const link = page.getByRole('link', { name: 'the notes' })
  await link.press('Enter')
  const heading = page.getByRole('complementary').getByRole('heading', { name: 'Notes' })
  const getTop = async () => (await heading.boundingBox())!.y
  const top = await getTop()
  await page.keyboard.press('PageDown')
  await expect.poll(getTop).toBeLessThan(top)
  await page.keyboard.press('Escape')
  await heading.waitFor({ state: 'detached' })
  // The same link must also match :focus, which shows that closing gave the focus back to where it
  // came from.
  await link.and(page.locator(':focus')).waitFor()

  const picture = page.getByRole('complementary').getByRole('img').first()
  const getWidth = () => picture.evaluate((image) => (image as HTMLImageElement).naturalWidth)
  const draw = (width: number) =>
    writeFileSync(chart, `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="50"/>`)
  // The picture is written only now, after the answer that links to it.
  draw(100)
  await page.getByRole('link', { name: 'the chart' }).click()
  await expect.poll(getWidth).toBe(100)
  // The agent goes on working at what is shown.
  draw(200)
  await expect.poll(getWidth).toBe(200)
  await link.click()
  await heading.waitFor()
  rmSync(notes)
  await page.getByRole('alert').getByText('no such file').waitFor()
  writeFileSync(notes, '# Other notes')
  const otherHeading = page.getByRole('complementary').getByRole('heading', { name: 'Other notes' })
  await otherHeading.waitFor()

  // With the mouse one writes on beside it, until one works in the file.
  await page.locator('[data-tutorial="chat-input"]:focus').waitFor()
  const copy = page.getByRole('complementary').getByRole('button', { name: /^Cop/ }).first()
  // The click moves the work into the preview, so the Escape that follows closes it.
  await copy.click()
  await page.keyboard.press('Escape')
  await otherHeading.waitFor({ state: 'detached' })
})
