import { errorText } from '@lumet/core/error-text'
import { failAfter } from '@lumet/core/time-limit'
import type { Pane } from '../../../shell/shell-types'
import { freeFromScript, LIMIT_MS } from './page-limits'

export interface HistoryEntry {
  id: number
  url: string
  title: string
}

export interface PageHistory {
  currentIndex: number
  entries: HistoryEntry[]
}

/** Without the empty page that every pane begins with. */
export async function readHistory(pane: Pane): Promise<PageHistory> {
  const { currentIndex, entries } = await pane.protocol<PageHistory>('Page.getNavigationHistory')
  const beginsEmpty = entries.length > 1 && currentIndex > 0 && entries[0]!.url === 'about:blank'
  return beginsEmpty
    ? { currentIndex: currentIndex - 1, entries: entries.slice(1) }
    : { currentIndex, entries }
}

export const KEPT_FOR_USER =
  'The page was not left: what the user has typed there would be lost. Ask them first. The same again leaves it.'

/** Resolves once the page can be read. */
export async function goTo(pane: Pane, url: string): Promise<{ url: string; title: string }> {
  await freeFromScript(pane)
  const seconds = LIMIT_MS / 1000
  const explain = () => new Error(`Navigation to "${url}" timed out after ${seconds} s`)
  return failAfter(load(pane, url), LIMIT_MS, explain)
}

async function load(pane: Pane, url: string): Promise<{ url: string; title: string }> {
  const { errorText: failure, isDownload } = await pane.protocol<{
    errorText?: string
    isDownload?: boolean
  }>('Page.navigate', { url })
  if (failure && !isDownload) throw new Error(`Navigation to "${url}" failed: ${failure}`)
  await untilRead(pane)
  const { currentIndex, entries } = await readHistory(pane)
  return entries[currentIndex]!
}

/** Its text must be there; its pictures and frames get a little longer. */
const UNTIL_READ = `new Promise((resolve) => {
  if (document.readyState === 'complete') return resolve()
  const waitForRest = () => setTimeout(resolve, 3000)
  addEventListener('load', () => resolve())
  if (document.readyState === 'loading') document.addEventListener('DOMContentLoaded', waitForRest)
  else waitForRest()
})`

async function untilRead(pane: Pane): Promise<void> {
  try {
    await pane.protocol('Runtime.evaluate', { expression: UNTIL_READ, awaitPromise: true })
  } catch (error) {
    // The page has led on to another one.
    if (!/context|navigated|collected/i.test(String(error))) throw error
    await untilRead(pane)
  }
}

/** For the user, who sees what loads, what they have stopped, and the browser's own page about a site without answer. */
export async function unlessSeen(navigation: Promise<unknown>): Promise<void> {
  try {
    await navigation
  } catch (error) {
    if (!/ failed: net::\w+$| timed out after \d+ s$/.test(errorText(error))) throw error
  }
}

export async function goInHistory(pane: Pane, step: -1 | 1): Promise<void> {
  const { currentIndex, entries } = await readHistory(pane)
  const entry = entries[currentIndex + step]
  if (!entry) throw new Error(`There is no page to go ${step < 0 ? 'back' : 'forward'} to.`)
  await freeFromScript(pane)
  await pane.protocol('Page.navigateToHistoryEntry', { entryId: entry.id })
  await untilRead(pane)
}

/** A page that has crashed can only be opened anew. */
export async function reload(pane: Pane, hasCrashed: boolean): Promise<void> {
  await freeFromScript(pane)
  if (!hasCrashed) return void (await pane.protocol('Page.reload'))
  const { currentIndex, entries } = await readHistory(pane)
  await pane.protocol('Page.navigate', { url: entries[currentIndex]!.url })
}

export async function stopLoading(pane: Pane): Promise<void> {
  pane.protocol('Page.stopLoading').catch(() => {})
  await freeFromScript(pane)
}
