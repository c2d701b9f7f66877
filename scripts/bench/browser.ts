/*
 * Measures what a browser pane costs in three ways: reading its page for the agent, the time from
 * a click to a new picture, and typing in the app while the pane's picture moves beside it. One
 * pane serves all three in turn, and each measurement replaces the body of its page with its own
 * content. Each result is a ratio against a baseline taken in the same run, built from medians so
 * that a single slow round weighs little. The pane's pictures come over HTTP from a page server
 * that only this bench uses.
 */
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { get, type IncomingMessage } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { ElementRefs } from '../../apps/desktop/main/browser/page/element-refs'
import { evaluate } from '../../apps/desktop/main/browser/page/evaluate'
import { readPage } from '../../apps/desktop/main/browser/page/snapshot'
import { findBrowser } from '../../apps/desktop/shell/find-browser'
import { startPageServer } from '../../apps/desktop/shell/page-server'
import { PANE_PATH, PaneSet } from '../../apps/desktop/shell/pane-set'
import type { Pane } from '../../apps/desktop/shell/shell-types'
import { prepareAppPage, startBuiltServer } from '../app-in-browser'
import { typeKeys, watchKeys } from '../key-times'
import { median } from '../median'

const ROUNDS = 7
const CLICKS = 20
const SIZE = { width: 640, height: 800 }

/** What the picture of a web page costs over the page itself, and what it costs whoever writes beside it. */
export async function bench(): Promise<{ name: string; ratio: number; limit: number }[]> {
  const home = mkdtempSync(join(tmpdir(), 'lumet-bench-browser-'))
  // Child processes inherit this, so what they keep in the home folder lands in the temporary one
  // and goes with it.
  process.env.HOME = home
  const pictures = await startPageServer({
    pagesFolder: home,
    iconFile: '',
    portFile: join(home, 'pictures-port'),
  })
  const command = { program: findBrowser(), profile: join(home, 'panes'), flags: [] }
  const panes = new PaneSet(() => command, pictures.origin, join(home, 'downloads'))
  // The route has to exist before anything fetches a pane's `pictureUrl`.
  pictures.route(PANE_PATH, panes.pictureRoute)
  try {
    const pane = await panes.open({ allowFile: () => Promise.resolve(false), onPopup: () => {} })
    pane.resize(SIZE.width, SIZE.height)
    const snapshot = await measureSnapshot(pane)
    const click = await measureClick(pane)
    const typing = await measureTyping(home, pane)
    return [
      { name: 'reading a page for the agent, against the bare tree', ratio: snapshot, limit: 1.3 },
      { name: 'a click until its picture, against the page’s own next frame', ratio: click, limit: 4 },
      { name: 'a key press beside a moving page, against one without', ratio: typing, limit: 1.3 },
    ]
  } finally {
    await panes.close()
    pictures.close()
    rmSync(home, { recursive: true, force: true, maxRetries: 3 })
  }
}

async function measureSnapshot(pane: Pane): Promise<number> {
  const row = (i: number) =>
    `<tr><td>Order ${i}<td><a href="#${i}">Open ${i}</a><td><input aria-label="Note ${i}">`
  // `JSON.stringify` turns the markup into a string literal, quotes escaped, that can stand inside
  // the evaluated code.
  const rows = JSON.stringify(Array.from({ length: 1000 }, (_, i) => row(i)).join(''))
  await evaluate(pane, `void (document.body.innerHTML = '<table>' + ${rows} + '</table>')`)
  const refs = new ElementRefs()
  const ways = {
    bare: () => pane.protocol('Accessibility.getFullAXTree'),
    whole: () => readPage(pane, refs),
  }
  const time = async (way: () => Promise<unknown>) => {
    const start = performance.now()
    await way()
    return performance.now() - start
  }
  // One reading that isn't counted, so that the first round doesn't pay for what happens only
  // once.
  await time(ways.whole)
  const ratios: number[] = []
  // Both ways are timed back to back and divided per round, so a machine that slows down between
  // rounds hardly shifts the ratio.
  for (let round = 0; round < ROUNDS; round++) {
    const bare = await time(ways.bare)
    ratios.push((await time(ways.whole)) / bare)
  }
  return median(ratios)
}

async function measureClick(pane: Pane): Promise<number> {
  // Each press flips the background, so there is something new to draw. A message posted from the
  // frame callback arrives once that frame has had its turn, which makes `frames` the page's own
  // time from press to frame. The event's `timeStamp` and `performance.now()` share one clock.
  await evaluate(
    pane,
    `void (document.body.innerHTML = '', window.frames = [], onmousedown = ({ timeStamp }) => {
      document.body.style.background = document.body.style.background ? '' : 'teal'
      requestAnimationFrame(() => {
        const { port1, port2 } = new MessageChannel()
        port1.onmessage = () => frames.push(performance.now() - timeStamp)
        port2.postMessage(0)
      })
    })`,
  )
  // Node knows no names below "localhost".
  const url = new URL(pane.pictureUrl)
  url.hostname = '127.0.0.1'
  // One response stays open for all clicks, and data arriving on it is taken as a new picture.
  const request = get(url)
  const [response] = (await once(request, 'response')) as [IncomingMessage]
  response.resume()
  // Lets pictures still on their way run out, or a late one would pass for the answer to the next
  // click.
  const untilQuiet = () => new Promise((resolve) => setTimeout(resolve, 150))
  await untilQuiet()
  const times: number[] = []
  for (let click = 0; click < CLICKS; click++) {
    const start = performance.now()
    // Listens before the press is sent, so that a quick picture isn't missed.
    const picture = once(response, 'data')
    const place = { x: 50, y: 50, button: 'left' as const, clickCount: 1 }
    // Not awaited: the time ends with the picture and not with the reply to the input.
    void pane.input({ type: 'mousePressed', ...place })
    await picture
    times.push(performance.now() - start)
    await pane.input({ type: 'mouseReleased', ...place })
    await untilQuiet()
  }
  request.destroy()
  const frames = await evaluate<number[]>(pane, 'frames')
  if (process.env.BENCH_SHOWS) console.log({ picture: median(times), frame: median(frames) })
  // However quick the page is, a screen shows it half a refresh later on average.
  return median(times) / Math.max(median(frames), 1000 / 60 / 2)
}

async function measureTyping(home: string, pane: Pane): Promise<number> {
  const server = await startBuiltServer()
  const client = createNodeRpcClient(server.url, { token: server.token })
  await client.invoke('onboarding:deferSetup')
  const { id } = (await client.invoke('server:createWorkspace', 'Bench')) as { id: string }
  // This client is needed only to put off the setup and create the workspace; the page connects by
  // itself.
  client.destroy()
  const { page, origin, close } = await prepareAppPage(home, server, id)
  try {
    await page.addInitScript(watchKeys)
    await page.goto(`${origin}/index.html`)
    await page.getByRole('textbox').last().click()
    // A first run of keys that isn't counted.
    await typeKeys(page)
    // The animation never ends, so the pane has something new to show during every round.
    await evaluate(
      pane,
      `void (document.body.innerHTML = '<div style="width:200px;height:200px;background:teal"></div>',
        document.body.firstChild.animate({ translate: ['0', '400px 500px'] }, { duration: 1000, iterations: Infinity }))`,
    )
    const ratios: number[] = []
    for (let round = 0; round < ROUNDS; round++) {
      const alone = await typeKeys(page)
      await showPicture(page, pane.pictureUrl)
      const beside = await typeKeys(page)
      // Taken away again, so that the next round's `alone` really has no picture beside it.
      await page.evaluate(() => document.getElementById('picture')!.remove())
      if (process.env.BENCH_SHOWS) console.log({ alone, beside })
      ratios.push(beside / alone)
    }
    return median(ratios)
  } finally {
    await close()
    await server.end('SIGTERM')
  }
}

async function showPicture(page: Page, src: string): Promise<void> {
  await page.evaluate((src) => {
    const picture = Object.assign(new Image(), { src, id: 'picture' })
    picture.style.cssText =
      'position: fixed; right: 0; top: 0; width: 640px; height: 800px; contain: strict; will-change: transform; pointer-events: none'
    document.body.append(picture)
  }, src)
  // `naturalWidth` is 0 until image data has arrived, so typing starts only once a picture is
  // there.
  await page.waitForFunction(() => (document.getElementById('picture') as HTMLImageElement).naturalWidth > 0)
}
