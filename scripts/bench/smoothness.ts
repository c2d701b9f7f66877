/*
 * Plays four scenes of daily use in the page, records a browser trace of each and counts the tasks
 * on the page's thread that took more than 50 ms of processor time. A model endpoint with prepared
 * answers and five stored chats are set up before the server starts, so that it finds both. The
 * scenes share one page and run in order, each from the state that the one before it left. The
 * reported `ratio` is a plain count here, and its limit of 0 allows no long task at all.
 */
import type { StoredMessage } from '@lumet/shared/sessions/message-types'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { writeEngineSettings } from '../../tests/engine-program'
import { startModelEndpoint } from '../../tests/model-endpoint/model-endpoint'
import { prepareAppPage, startBuiltServer } from '../app-in-browser'
import { createWorkspaceOfChats } from '../saved-chats'

const CHATS = 5
/**
 * In milliseconds of the processor, not of the clock, so that other programs count little; on a machine whose cores are
 * all busy, each task still takes twice as long.
 */
const LONGEST_TASK = 50

/** A round of what people do all day, and how often the page is busy for so long that one feels it. */
export async function bench(): Promise<{ name: string; ratio: number; limit: number }[]> {
  const home = mkdtempSync(join(tmpdir(), 'lumet-bench-smoothness-'))
  process.env.HOME = home
  const rows = Array.from({ length: 500 }, (_, i) => `| ${i} | Customer ${i} | **${i * 37}.50** | north |\n`)
  const table = ['The customers:\n\n', '| No | Name | Revenue | Region |\n', '|---|---|---|---|\n', ...rows]
  const model = await startModelEndpoint({
    // A request that offers tools gets the table in 504 pieces: three to open it, 500 rows and the
    // closing sentence that the typing scene waits for. The delay makes the table grow on the page
    // bit by bit. A request without tools gets a short title.
    fallback: ({ tools }) =>
      tools ? { text: [...table, '\nThat is all.'], pieceDelay: 10 } : { text: 'A title' },
  })
  writeEngineSettings(model.url)
  const chats = new Map<string, StoredMessage[]>()
  // Each chat has 40 messages, questions at even indexes and answers at odd ones. Index 39 is
  // therefore an answer and can carry the closing words that `openChats` waits for.
  for (let chat = 0; chat < CHATS; chat++)
    chats.set(
      `${chat}`,
      Array.from({ length: 40 }, (_, i) => messageOf(chat, i, i === 39)),
    )
  const workspaceId = await createWorkspaceOfChats(chats)
  const server = await startBuiltServer()
  const { page, origin, close } = await prepareAppPage(home, server, workspaceId)
  try {
    await page.goto(`${origin}/index.html`)
    // Opens each chat once outside any trace, so that the first scene doesn't count the work of a
    // first load.
    await openChats(page)
    const results: { name: string; ratio: number; limit: number }[] = []
    for (const [name, play] of Object.entries(ROUND)) {
      const { tasks, styles } = await trace(page, () => play(page))
      const long = tasks.filter((task) => task > LONGEST_TASK)
      if (process.env.BENCH_SHOWS) console.log(name, { long, styles })
      results.push({ name: `tasks that one feels, while one ${name}`, ratio: long.length, limit: 0 })
    }
    return results
  } finally {
    await close()
    await server.end('SIGTERM')
    await model.close()
    rmSync(home, { recursive: true, force: true, maxRetries: 3 })
  }
}

/**
 * The keys complete the sentence in each result's name. `Object.entries` keeps the order written
 * here, which is thus the order of play.
 */
const ROUND: Record<string, (page: Page) => Promise<void>> = {
  'opens chats with long answers': openChats,
  'opens menus': async (page) => {
    for (let i = 0; i < 3; i++) {
      await page.getByText(`Chat ${i}`).first().click({ button: 'right' })
      await page.getByRole('menu').waitFor()
      await page.waitForTimeout(300)
      await page.keyboard.press('Escape')
      // The old menu has to be gone, or the wait in the next pass would be met by it and not by
      // the new one.
      await page.getByRole('menu').waitFor({ state: 'detached' })
      await page.waitForTimeout(300)
    }
  },
  'goes to the settings and back': async (page) => {
    for (let i = 0; i < 3; i++) {
      await page.keyboard.press('Control+,')
      await page.getByRole('heading', { name: 'General' }).waitFor()
      await page.waitForTimeout(500)
      await page.getByText('Chat 0').first().click()
      await page.getByText('End of 0.').waitFor()
      await page.waitForTimeout(500)
    }
  },
  'types while a long table is written': async (page) => {
    await page.getByRole('textbox').last().click()
    await page.keyboard.type('Who are our customers?')
    await page.keyboard.press('Enter')
    // Not awaited here, so that keys can be pressed while the answer is still arriving. Once the
    // closing sentence is visible, the callback sets the flag, and the loop ends at its next
    // check.
    const end = page.getByText('That is all.').waitFor()
    let isWritten = false
    void end.then(() => (isWritten = true))
    while (!isWritten) {
      await page.keyboard.press('a')
      await page.waitForTimeout(50)
    }
  },
}

async function openChats(page: Page): Promise<void> {
  for (let i = 0; i < CHATS; i++) {
    await page.getByText(`Chat ${i}`).first().click()
    // The words stand at the very end of the last answer, so seeing them means that the whole chat
    // has been drawn. The pause after it leaves late work inside the trace.
    await page.getByText(`End of ${i}.`).waitFor()
    await page.waitForTimeout(500)
  }
}

/** The processor's time of each of the page's tasks, and how many elements had their style computed. */
async function trace(page: Page, play: () => Promise<void>): Promise<{ tasks: number[]; styles: number }> {
  const browser = page.context().browser()!
  await browser.startTracing(page, {
    categories: ['devtools.timeline', 'disabled-by-default-devtools.timeline'],
  })
  await play()
  const { traceEvents } = JSON.parse((await browser.stopTracing()).toString()) as {
    traceEvents: { name: string; pid: number; tid: number; tdur?: number; args: { elementCount?: number } }[]
  }
  // Styles are computed on a page's main thread, so the first of these events tells which process
  // and thread to look at. Tasks elsewhere are dropped, as they don't hold up the page. With no
  // such event, no task matches and the list is empty.
  const drawing = traceEvents.filter(({ name }) => name === 'UpdateLayoutTree')
  const pageThread = drawing[0]
  // Trace times are in microseconds, hence the division: 62,000 becomes 62 ms, which is above
  // `LONGEST_TASK`. `tdur` is the thread's processor time, and an event without it counts as 0.
  return {
    tasks: traceEvents
      .filter(({ name, pid, tid }) => name === 'RunTask' && pid === pageThread?.pid && tid === pageThread.tid)
      .map(({ tdur = 0 }) => tdur / 1000),
    styles: drawing.reduce((sum, { args }) => sum + (args.elementCount ?? 0), 0),
  }
}

function messageOf(chat: number, index: number, isLast: boolean): StoredMessage {
  const shared = { id: `${chat}-${index}`, timestamp: index + 1 }
  if (index % 2 === 0) return { ...shared, type: 'user', content: `What about month ${index}?` }
  // Eight sections of heading, emphasis, list, table and code make each answer costly to draw, in
  // several ways at once.
  const parts = Array.from(
    { length: 8 },
    (_, i) =>
      `## Region ${i}\n\n${'The revenue grew in **every** part. '.repeat(10)}\n\n- one\n- two\n\n` +
      `| a | b | c |\n|---|---|---|\n${'| 1 | 2 | 3 |\n'.repeat(12)}\n\`\`\`sql\nselect ${i} from sales\n\`\`\`\n`,
  )
  return { ...shared, type: 'assistant', content: parts.join('\n') + (isLast ? `\n\nEnd of ${chat}.` : '') }
}
