/*
 * Measures in the built app how long a chat of 5,000 messages takes to open against one of 50, and
 * how much slower keys become while an answer streams. The chats are written before the server
 * starts, and a local model endpoint gives the answers. Scripts added to the page do the timing
 * inside it, so the way between this process and the browser isn't counted. Opening is measured
 * first, with a fresh load per round; typing then goes on in the page as the last round left it.
 */
import type { StoredMessage } from '@lumet/shared/sessions/message-types'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { writeEngineSettings } from '../../tests/engine-program'
import { startModelEndpoint } from '../../tests/model-endpoint/model-endpoint'
import { prepareAppPage, startBuiltServer } from '../app-in-browser'
import { typeKeys, watchKeys } from '../key-times'
import { median } from '../median'
import { createWorkspaceOfChats } from '../saved-chats'

const ROUNDS = 7
const LENGTHS = { short: 50, long: 5000 }

/** What a long conversation costs whoever opens it, and what a streaming answer costs whoever types. */
export async function bench(): Promise<{ name: string; ratio: number; limit: number }[]> {
  const home = mkdtempSync(join(tmpdir(), 'lumet-bench-chat-'))
  process.env.HOME = home
  // Every 40th piece starts a heading and a list, so the 4,000 pieces make 100 parts of formatted
  // text and not one long paragraph.
  const words = Array.from({ length: 4000 }, (_, i) => (i % 40 ? `word${i} ` : `\n\n## Part ${i}\n\n- `))
  let answers = 0
  // Requests with tools are taken for turns of the chat and numbered; others get a title and leave
  // the number alone. `measureTyping` relies on this when it waits for `Answer 1.`, `Answer 2.`
  // and so on.
  const model = await startModelEndpoint({
    fallback: ({ tools }) =>
      tools ? { text: [`Answer ${++answers}.`, ...words], pieceDelay: 20 } : { text: 'A title' },
  })
  writeEngineSettings(model.url)
  const chats = new Map<string, StoredMessage[]>()
  for (const [name, length] of Object.entries(LENGTHS))
    chats.set(
      name,
      Array.from({ length }, (_, i) => messageOf(name, i, i === length - 1)),
    )
  const workspaceId = await createWorkspaceOfChats(chats)
  const server = await startBuiltServer()
  const { page, origin, close } = await prepareAppPage(home, server, workspaceId)
  try {
    // Init scripts run anew at every load, so they survive the `goto` of each round.
    await page.addInitScript(measureInPage)
    await page.addInitScript(watchKeys)
    const opening = await measureOpening(page, origin)
    const typing = await measureTyping(page)
    return [
      { name: 'opening a chat of 5,000 messages, against one of 50', ratio: opening, limit: 2 },
      { name: 'a key press while an answer streams, against one without', ratio: typing, limit: 1.25 },
    ]
  } finally {
    await close()
    await server.end('SIGTERM')
    await model.close()
    rmSync(home, { recursive: true, force: true, maxRetries: 3 })
  }
}

function messageOf(session: string, index: number, isLast: boolean): StoredMessage {
  const shared = { id: `${session}-${index}`, timestamp: index + 1 }
  // Even indexes are the user's. Both lengths are even, so the last message (index 49 or 4999) is
  // the assistant's and carries the "End of" line; with an odd length that line would be missing
  // and the opening would never count as shown.
  if (index % 2 === 0) return { ...shared, type: 'user', content: `What about month ${index}?` }
  const content = `## Month ${index}\n\n${'The revenue grew in **every** region. '.repeat(8)}\n\n- one\n- two`
  return { ...shared, type: 'assistant', content: isLast ? `${content}\n\nEnd of ${session}.` : content }
}

interface Measures {
  /** Until the text is drawn, from the last press on. */
  untilShown: (text: string) => Promise<number>
}

function measureInPage(): void {
  // A message posted from a frame callback is handled after that frame, so `then` runs when the
  // text has been painted and not merely put into the document.
  const afterPaint = (then: () => void) =>
    requestAnimationFrame(() => {
      const { port1, port2 } = new MessageChannel()
      port1.onmessage = then
      port2.postMessage(0)
    })
  let pressedAt = 0
  // Listens in the capture phase, so a handler further down that stops the event can't hide the
  // press.
  addEventListener('pointerdown', ({ timeStamp }) => (pressedAt = timeStamp), true)
  // The paragraph must match exactly and end above the lower edge of the window: a text that is
  // there but still below doesn't count.
  const isShown = (text: string) =>
    [...document.querySelectorAll('[data-turn] p')].some(
      (element) => element.textContent === text && element.getBoundingClientRect().bottom < innerHeight,
    )
  const measures: Measures = {
    untilShown: (text) =>
      new Promise((resolve) => {
        const look = () =>
          isShown(text)
            ? afterPaint(() => resolve(performance.now() - pressedAt))
            : requestAnimationFrame(look)
        look()
      }),
  }
  Object.assign(window, { measures })
}

/** Each round loads the page anew, so that nothing of the chats is there yet. */
async function measureOpening(page: Page, origin: string): Promise<number> {
  const ratios: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    await page.goto(`${origin}/index.html`)
    const open = async (name: string) => {
      // Started before the click and awaited after it, so that the page is already looking when
      // the press comes.
      const shown = page.evaluate(
        (text) => (window as unknown as { measures: Measures }).measures.untilShown(text),
        `End of ${name}.`,
      )
      await page.getByText(`Chat ${name}`).first().click()
      const time = await shown
      // Lets work that follows the opening settle, so that it doesn't weigh on the next chat.
      await page.waitForTimeout(500)
      return time
    }
    // The order alternates, because the first chat opened after a load may pay for things that the
    // second finds ready.
    const names = round % 2 ? ['short', 'long'] : ['long', 'short']
    const times = new Map<string, number>()
    for (const name of names) times.set(name, await open(name))
    if (process.env.BENCH_SHOWS) console.log(Object.fromEntries(times))
    ratios.push(times.get('long')! / times.get('short')!)
  }
  return median(ratios)
}

/** In the long chat. Each round compares the two on the machine of that moment. */
async function measureTyping(page: Page): Promise<number> {
  await page.getByText('Chat long').first().click()
  await page.getByRole('textbox').last().click()
  await typeKeys(page)
  const ratios: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    const alone = await typeKeys(page)
    // Sends what the keys have just typed, which starts the answer.
    await page.keyboard.press('Enter')
    await page.getByText(`Answer ${round + 1}.`, { exact: true }).waitFor()
    const streaming = await typeKeys(page)
    if (process.env.BENCH_SHOWS) console.log({ alone, streaming })
    ratios.push(streaming / alone)
    // The answer is stopped and its status has to vanish before the next round, whose `alone`
    // would otherwise be typed beside a stream.
    await page.getByRole('button', { name: 'Stop response' }).click()
    await page.locator('[data-panel]').getByRole('status').waitFor({ state: 'detached' })
    await page.getByRole('textbox').last().click()
  }
  return median(ratios)
}
