/*
 * Measures whether a key press gets slower with the length of the file in the code editor. The
 * editor's sample page is served from the built gallery and needs no app server. Each round types
 * in a file of 50 lines and in one of 5,000 and divides the two times, and the median of those
 * ratios is reported.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { findBrowser } from '../../apps/desktop/shell/find-browser'
import { startPageServer } from '../../apps/desktop/shell/page-server'
import { typeKeys, watchKeys } from '../key-times'
import { median } from '../median'

const ROUNDS = 5

/** What the length of a file costs whoever changes it. */
export async function bench(): Promise<{ name: string; ratio: number; limit: number }[]> {
  const home = mkdtempSync(join(tmpdir(), 'lumet-bench-editor-'))
  const pageServer = await startPageServer({
    pagesFolder: 'build/gallery',
    iconFile: 'resources/brands/orvan-code/icon.png',
    portFile: join(home, 'page-port'),
  })
  const browser = await chromium.launch({ executablePath: findBrowser(), args: ['--disable-quic'] })
  try {
    const page = await browser.newPage({ viewport: { width: 1400, height: 900 } })
    // Added once for the page, and run again by the browser at every `goto`.
    await page.addInitScript(watchKeys)
    // Loads the sample anew with the wanted number of lines, so nothing typed earlier is left in
    // the file. The click puts the focus into the editor before the keys come.
    const typeIn = async (lines: number) => {
      await page.goto(`${pageServer.origin}/playground.html?sample=code-editor&lines=${lines}`)
      await page.getByRole('textbox', { name: 'Model' }).click()
      return typeKeys(page)
    }
    const ratios: number[] = []
    for (let round = 0; round < ROUNDS; round++) {
      const short = await typeIn(50)
      const long = await typeIn(5000)
      if (process.env.BENCH_SHOWS) console.log({ short, long })
      ratios.push(long / short)
    }
    return [
      { name: 'a key press in a file of 5,000 lines, against one of 50', ratio: median(ratios), limit: 2 },
    ]
  } finally {
    // The browser goes before the server and the folder.
    await browser.close()
    pageServer.close()
    rmSync(home, { recursive: true, force: true })
  }
}
