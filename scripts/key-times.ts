import type { Page } from 'playwright-core'
import { median } from './median'

const KEYS = 51

interface PageWithKeyTimes {
  /** Of each key pressed since they were last taken, how long it took until it was drawn. */
  keyTimes: number[]
}

/** To be run by the page before anything else. */
export function watchKeys(): void {
  const keyTimes: number[] = []
  const afterPaint = (then: () => void) =>
    requestAnimationFrame(() => {
      const { port1, port2 } = new MessageChannel()
      port1.onmessage = then
      port2.postMessage(0)
    })
  addEventListener(
    'keydown',
    ({ timeStamp }) => afterPaint(() => keyTimes.push(performance.now() - timeStamp)),
    true,
  )
  // A page at rest draws a key at once, and one in which something moves at its next frame. A screen shows both then.
  const keepDrawing = () => void requestAnimationFrame(keepDrawing)
  keepDrawing()
  Object.assign(window, { keyTimes } satisfies PageWithKeyTimes)
}

/** Types where the cursor is, and gives the milliseconds of the middle one of all key presses. */
export async function typeKeys(page: Page): Promise<number> {
  for (let i = 0; i < KEYS; i++) {
    await page.keyboard.press('a')
    // At each moment of a frame alike: how long it is until the next one makes up most of the time.
    await page.waitForTimeout(20 + ((i * 7) % 17))
  }
  return median(await page.evaluate(() => (window as unknown as PageWithKeyTimes).keyTimes.splice(0)))
}
