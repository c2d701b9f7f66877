/*
 * Measures how often a click lands on something else than meant when the page changes between
 * looking and acting. Four panes share one counter of seeds and one tally. For a seed,
 * showRandomPage draws a page, then clickPlace or clickElement notes its target, changes the page
 * and acts. What the page itself recorded in `hits` is then compared with the target's data-hit.
 * The random choices come from the seed, which is printed with a failure.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { callOn } from '../../apps/desktop/main/browser/page/elements'
import { ElementRefs } from '../../apps/desktop/main/browser/page/element-refs'
import { PageJournal } from '../../apps/desktop/main/browser/page/journal'
import { createPageOperations } from '../../apps/desktop/main/browser/page/page-operations'
import { findBrowser } from '../../apps/desktop/shell/find-browser'
import { PaneSet } from '../../apps/desktop/shell/pane-set'
import type { Pane } from '../../apps/desktop/shell/shell-types'
import { createRandom } from '../random'
import { changePage, drawPage, makePage, type RandomPage } from './pages'
import { SHOW_PAGE } from './show-page'

const PANES = 4
const MAX_TRIES = 3
/**
 * The roles of the controls that the pages mark with data-hit; other elements with a ref are left
 * alone.
 */
const WORKS = /^(button|checkbox|textbox)$/

interface Hits {
  /**
   * Input reached another control than the meant one, whether or not the call was also refused.
   */
  wrong: number
  /** Refused though the element was still what was meant. */
  needless: number
  /**
   * Tries after which the target was still the same; the needless refusals are a part of these.
   */
  unchanged: number
}

export async function countHits(clicks: number, firstSeed: number): Promise<Hits> {
  const home = mkdtempSync(join(tmpdir(), 'lumet-hits-'))
  const command = { program: findBrowser(), profile: join(home, 'panes'), flags: [] }
  const panes = new PaneSet(() => command, 'http://127.0.0.1:1', join(home, 'downloads'))
  const hits: Hits = { wrong: 0, needless: 0, unchanged: 0 }
  let seed = firstSeed
  // Keeps one pane and takes seeds until none is left. Nothing is awaited between the check of the
  // counter and its increase, so two workers can't take the same seed.
  const work = async () => {
    const pane = await panes.open({ allowFile: () => Promise.resolve(false), onPopup: () => {} })
    while (seed < firstSeed + clicks) {
      // One seed in four clicks by coordinates, the others by element.
      const click = seed % 4 === 0 ? clickPlace : clickElement
      await click(await showRandomPage(pane, seed++), hits)
    }
  }
  try {
    await Promise.all(Array.from({ length: PANES }, work))
  } finally {
    // The profile lies under `home`, so the panes close before the folder is removed.
    await panes.close()
    rmSync(home, { recursive: true, force: true, maxRetries: 3 })
  }
  return hits
}

/**
 * Ties the page operations to one pane and one set of refs, with a host that lets addresses and
 * paths through as they are and reports no downloads or crashes.
 */
function operate(pane: Pane, refs: ElementRefs) {
  const host = {
    pane: Promise.resolve(pane),
    toAddress: (typed: string) => Promise.resolve(typed),
    checkFile: (path: string) => Promise.resolve(path),
    clipboard: { read: () => Promise.resolve(''), write: () => Promise.resolve() },
    resize: (width: number, height: number) => Promise.resolve({ width, height }),
    downloads: () => [],
    hasCrashed: () => false,
    untilLetGo: () => Promise.resolve(),
    agentTurn: () => 0,
  }
  return createPageOperations(host, refs, new PageJournal())
}

/** What would be hit, and the state that it is in. */
const READ_HIT = `function () { return this.isConnected ? [this.dataset.hit, this.dataset.state] : [] }`

type ShownPage = Awaited<ReturnType<typeof showRandomPage>>

async function showRandomPage(pane: Pane, seed: number) {
  // Seeds that follow each other begin alike.
  const random = createRandom(seed * 7919)
  // Nine draws are thrown away to get past those beginnings.
  for (let i = 0; i < 9; i++) random.chance(0)
  const refs = new ElementRefs()
  const operations = operate(pane, refs)
  const page = makePage(random)
  // Only starts a timer in the page and returns, so the change can also fall into the middle of a
  // later action. The timer is kept in globalThis.change for the next page to cancel.
  const show = (page: RandomPage, delay = 0) =>
    operations.evaluate(
      `void (globalThis.change = setTimeout(() => show(${JSON.stringify(drawPage(page))}, ${random.chance(0.3)}), ${delay}))`,
    )
  // The last page may still be about to change.
  await operations.evaluate(
    `clearTimeout(globalThis.change); ${SHOW_PAGE}; document.body.innerHTML = ''; void show(${JSON.stringify(drawPage(page))})`,
  )
  return { pane, seed, random, refs, operations, page, show }
}

/**
 * The middle of each marked control, without those beyond the right or lower edge of the window,
 * where a click by coordinates can't reach.
 */
const LIST_PLACES = `[...document.querySelectorAll('[data-hit]')].map((control) => {
  const { x, y, width, height } = control.getBoundingClientRect()
  return { meant: control.dataset.hit, x: Math.round(x + width / 2), y: Math.round(y + height / 2) }
}).filter(({ x, y }) => x < innerWidth && y < innerHeight)`

/** By what the agent has seen in a picture. */
async function clickPlace({ seed, random, operations, page, show }: ShownPage, hits: Hits): Promise<void> {
  // Both the picture and the places are taken before the change, as an agent would act on what it
  // saw earlier.
  await operations.screenshot()
  const places = (await operations.evaluate(LIST_PLACES)) as { meant: string; x: number; y: number }[]
  const { meant, x, y } = random.pick(places)
  await show(changePage(page, random))
  // Gives the page's timer of 0 ms time to run.
  await sleep(5)
  // Read before the click, to know whether a refusal is justified. If a new row has pushed the
  // target away, it is; if the row came in below it, the refusal is needless.
  const now = await operations.evaluate(
    `document.elementFromPoint(${x}, ${y})?.closest('[data-hit]')?.dataset.hit`,
  )
  const refusal = await operations.clickAtCoordinates(x, y).then(
    () => '',
    (error: Error) => error.message,
  )
  const found = (await operations.evaluate('hits')) as string[]
  const isWrong = found.some((hit) => hit !== meant)
  const isNeedless = now === meant && refusal !== ''
  if (now === meant) hits.unchanged++
  if (isWrong) hits.wrong++
  if (isNeedless) hits.needless++
  if (isWrong || isNeedless) {
    console.log(
      `${seed} ${page.layout}: meant "${meant}" at a place, ${isWrong ? `hit "${found.join()}"` : refusal}`,
    )
  }
}

async function clickElement(shown: ShownPage, hits: Hits): Promise<void> {
  const { pane, seed, random, refs, operations, show } = shown
  let { page } = shown
  const { elements } = await operations.getAccessibilitySnapshot()
  const controls = elements.filter(({ ref, role }) => ref && WORKS.test(role))
  // Gives an empty list for an element that has left the page or whose ref can't be resolved.
  const readHit = (ref: string) => callOn<string[]>(pane, refs.find(ref), READ_HIT).catch(() => [])
  const { ref, role } = random.pick(controls)
  // Whoever is refused does it again, and means what they were told.
  for (let tries = 1, isRefused = true; isRefused && tries <= MAX_TRIES; tries++) {
    // Read again on each try: after a refusal, what the ref stands for now is what is meant.
    const [meant, state] = await readHit(ref!)
    // Buttons such as "Keep" carry no data-hit, so there would be nothing to compare.
    if (!meant) return
    const told = drawPage(page)
    page = changePage(page, random)
    // Only the last try may be overtaken by a delayed change, of up to about 150 ms; in the others
    // the change is made before the action starts.
    const isMeanwhile = tries === MAX_TRIES && random.chance(0.3)
    await show(page, isMeanwhile ? random.between(0, 150) : 0)
    if (!isMeanwhile) await sleep(5)
    // The agent looks for something else.
    if (random.chance(0.2)) await operations.getAccessibilitySnapshot(() => [])
    // Filling fires an input event and clicking a click event; the page notes both in `hits`.
    const act = role === 'textbox' ? operations.fillElement(ref!, '5') : operations.clickElement(ref!)
    const refusal = await act.then(
      () => '',
      (error: Error) => error.message,
    )
    isRefused = refusal !== ''
    const found = (await operations.evaluate('hits')) as string[]
    const [now, stateNow] = await readHit(ref!)
    // The state counts as well: if an order has gone from "Open" to "Paid", refusing to act on it
    // is not needless.
    const isUnchanged = now === meant && stateNow === state
    if (isUnchanged) hits.unchanged++
    const isWrong = found.some((hit) => hit !== meant)
    const isNeedless = isUnchanged && isRefused
    if (isWrong) hits.wrong++
    if (isNeedless) hits.needless++
    if (!isWrong && !isNeedless) continue
    console.log(`${seed} ${page.layout}: meant "${meant}", ${isWrong ? `hit "${found.join()}"` : refusal}`)
    // Prints the page before and after the change, to see why a try went wrong.
    if (process.env.HITS_SHOWS) console.log(`  told ${told}\n  then ${drawPage(page)}`)
  }
}
