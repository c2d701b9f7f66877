/*
 * Drives the composer with real key presses in one browser page, which is opened once and shared
 * by all the tests. Before each test the field is emptied and the lines already in the sample's
 * output are counted, so a test sees only what it caused itself. The tests then type or paste,
 * read the field through its badges, and compare what the sample reported. Focus and clipboard
 * belong to that one page, so the tests have to run one after another.
 */
import type { Locator, Page } from 'playwright-core'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { openAppPage } from '../../../../../tests/browser/app-page'

// The composer alone, in a sample that shows what it reports.
let page: Page
let chat: Locator
let field: Locator
/**
 * The output keeps the lines of earlier tests; those past this count belong to the running one.
 */
let reportedBefore = 0

beforeAll(async () => {
  const app = await openAppPage({
    server: { url: 'ws://127.0.0.1:9', token: '' },
    file: 'playground.html',
    query: { sample: 'composer' },
  })
  page = app.page
  // Some tests read and write the clipboard from inside the page, which the browser refuses
  // without these permissions.
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  chat = page.getByRole('region', { name: 'empty' })
  field = chat.getByRole('textbox')
})

beforeEach(async () => {
  // Keys go to whatever has the focus, and a test may have left the field blurred.
  await field.click()
  await press('Control+a', 'Delete')
  reportedBefore = (await allReported()).length
})

const type = (text: string) => page.keyboard.type(text)
async function press(...keys: string[]) {
  for (const key of keys) await page.keyboard.press(key)
}

/** The text with its badges in angle brackets. */
const shown = () =>
  field.evaluate((element) => {
    // Badges are replaced in a clone, so the live editor never sees the change.
    const copy = element.cloneNode(true) as HTMLElement
    copy.querySelectorAll('.mention-badge').forEach((badge) => badge.replaceWith(`<${badge.textContent}>`))
    return copy.textContent
  })
/**
 * Splitting an empty output gives one empty string, which would be counted as a report if it
 * weren't filtered out.
 */
const allReported = async () => (await chat.locator('output').textContent())!.split('\n').filter(Boolean)
const reported = async () => (await allReported()).slice(reportedBefore)

test('mentions become badges, which are deleted and copied whole, and undone like typing', async () => {
  await type('ask [skill:playground:pptx] now')
  expect(await shown()).toBe('ask <Slides> now')
  // The caret goes before "now"; the first Backspace takes the space, the second the whole badge.
  // A single undo then has to bring both back.
  await press('Control+ArrowLeft', 'Backspace', 'Backspace')
  expect(await shown()).toBe('ask now')
  await press('Control+z')
  expect(await shown()).toBe('ask <Slides> now')
  // ArrowRight drops the selection and leaves the caret at its end, so the paste is added instead
  // of replacing the text.
  await press('Control+a', 'Control+c', 'ArrowRight', 'Control+v')
  expect(await shown()).toBe('ask <Slides> nowask <Slides> now')
  await press('Enter')
  // Two badges of the same skill are sent as two mentions in the text, but named once in the list.
  expect(await reported()).toEqual([
    'submit "ask [skill:playground:pptx] nowask [skill:playground:pptx] now"  ["pptx"]',
  ])
})

test('text can be typed on either side of a badge that fills the line', async () => {
  await type('[skill:playground:pptx] ')
  // Without the space the badge stands alone, with no text on either side to hold the caret.
  await press('Backspace', 'Home')
  await type('use ')
  await press('End')
  await type('!')
  expect(await shown()).toBe('use <Slides>!')
  // However the selection moved before, the last Shift+Home takes the line from its end, so the
  // typed word replaces everything, badge included.
  await press('Home', 'Control+Delete', 'Shift+End', 'Shift+Home', 'End', 'Shift+Home')
  await type('none')
  expect(await shown()).toBe('none')
})

test('a sign that took the place of typed characters can be undone, and stays so', async () => {
  await type('a -> ')
  expect(await shown()).toBe('a → ')
  await press('Control+z')
  expect(await shown()).toBe('a -> ')
  // Typing on must not turn the restored "->" into the sign again.
  await type('b')
  expect(await shown()).toBe('a -> b')
})

test('formatted text is pasted plain, files and long texts are attached', async () => {
  await page.evaluate(async () => {
    const of = (type: string, text: string) => [type, new Blob([text], { type })]
    // The two forms differ on purpose: the empty line and the indent exist only in the plain one,
    // so the report shows which was pasted.
    const texts = [of('text/html', '<b>one</b><p>two</p>'), of('text/plain', 'one\n\n  two')]
    await navigator.clipboard.write([new ClipboardItem(Object.fromEntries(texts) as Record<string, Blob>)])
  })
  await press('Control+v')
  expect(await field.locator('b, p').count()).toBe(0)

  await page.evaluate(() => navigator.clipboard.writeText('line\n'.repeat(200)))
  await press('Control+v')
  await page.evaluate(async () => {
    const canvas = document.createElement('canvas')
    // With no type given, a canvas makes a PNG, as the clipboard item below declares.
    const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve))
    await navigator.clipboard.write([new ClipboardItem({ 'image/png': blob! })])
  })
  await press('Control+v')
  // Attaching may go on after the key press has returned, and Enter must not come before it is
  // done.
  await chat.getByAltText('pasted-image-1.png').waitFor()
  await press('Enter')
  expect(await reported()).toEqual([
    String.raw`submit "one\n\n  two" ["pasted-text-1.txt","pasted-image-1.png"] `,
  ])
})

test('a pasted text is sent by the next Enter, whatever sign its last word begins with', async () => {
  await type('per 100 /comp')
  // Typed by hand, "/comp" would open the command menu and Enter would pick from it; pasted, it
  // must not.
  await press('Control+a', 'Control+x', 'Control+v', 'Enter')
  expect(await reported()).toEqual(['submit "per 100 /comp"  '])
})

test("Enter in the middle of an input method's word does not send", async () => {
  // The page's keyboard can't compose words, so the browser's debugging protocol is used.
  const keys = await page.context().newCDPSession(page)
  const compose = (text: string) =>
    keys.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
  await compose('に')
  await compose('にほ')
  // As browsers report keys that an input method takes.
  await keys.send('Input.dispatchKeyEvent', {
    type: 'rawKeyDown',
    key: 'Enter',
    windowsVirtualKeyCode: 229,
  })
  expect(await reported()).toEqual([])
  // This ends the composition: the finished word takes the place of "にほ", and the next Enter
  // sends.
  await keys.send('Input.insertText', { text: '日本' })
  expect(await shown()).toBe('日本')
  await press('Enter')
  expect(await reported()).toEqual(['submit "日本"  '])
  expect(await shown()).toBe('')
})

test('a command is picked at the caret, and Escape closes only its menu', async () => {
  const options = page.getByRole('option')
  await type('first /comp')
  expect(await options.count()).toBe(1)
  await press('Escape')
  await vi.waitFor(async () => expect(await options.count()).toBe(0))
  // One more character opens the menu again, so this Enter picks the command and the next one
  // sends. The pick adds the space after the badge.
  await type('r')
  await press('Enter')
  expect(await shown()).toBe('first <compress> ')
  await type('it')
  await press('Enter')
  expect(await reported()).toEqual(['submit "first /compress it"  '])
})

test('text from elsewhere is put where the caret was', async () => {
  await type('before after')
  await press('Control+ArrowLeft')
  await field.blur()
  await page.evaluate(() => {
    const detail = { text: 'spoken', sessionId: 'empty' }
    // The field is blurred by now, so it has to remember the caret. It also adds a space after
    // "spoken" and takes the focus back, or the words typed next would be lost.
    window.dispatchEvent(new CustomEvent('lumet:insert-text', { detail }))
  })
  await type('words ')
  expect(await shown()).toBe('before spoken words after')
})
