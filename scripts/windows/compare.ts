import { appendFileSync } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import { compareViews, type View } from './differences'
import type { OpenedPage } from './page'

export type Report = ReturnType<typeof createReport>

/** Says each difference once. */
export function createReport(log: string) {
  const known = new Set<string>()
  return {
    add(who: string, differences: string[]) {
      for (const difference of differences) {
        // The same fault shows in many chats.
        const kind = `${who} ${difference.replace(/[0-9a-f-]{8,}|\d+/g, '#').slice(0, 200)}`
        appendFileSync(log, `${new Date().toISOString()} DIFFERENCE ${who} ${difference}\n`)
        if (!known.has(kind)) console.log(`${who}: ${difference}`)
        known.add(kind)
      }
    },
    count: () => known.size,
  }
}

/** What a window shows that was opened only now, once it has read everything. Closes it. */
export async function readNewWindow(page: OpenedPage, usesEngineIds = false): Promise<View> {
  await page.start()
  let view: View
  let next = await page.read(true, usesEngineIds)
  do {
    await sleep(1000)
    view = next
    next = await page.read(true, usesEngineIds)
  } while (!isDeepStrictEqual(view, next))
  page.close()
  return view
}

/** A window may still be reading: only what lasts is a difference. */
export async function compare(
  readShown: () => Promise<View>,
  readTruth: () => Promise<View>,
): Promise<string[]> {
  for (let attempt = 1; ; attempt++) {
    const truth = await readTruth()
    const differences = compareViews(await readShown(), truth)
    if (differences.length === 0 || attempt === 3) return differences
    await sleep(2000)
  }
}

/** Compares all windows with new ones. */
export async function compareWindows(
  pages: OpenedPage[],
  openNew: (workspaceId: string, name: string) => OpenedPage,
  report: Report,
): Promise<void> {
  for (const page of pages) {
    page.focus()
    const readTruth = () => readNewWindow(openNew(page.getWorkspaceId(), page.name))
    report.add(page.name, await compare(() => page.read(false), readTruth))
    report.add(`${page.name} on a click`, await compare(() => page.read(true), readTruth))
  }
}
