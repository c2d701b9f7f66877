// Takes pictures of samples and gallery entries in apps/desktop/renderer/playground, to be looked at.
//   node scripts/look.mjs <sample or entry> [--variant=name] [--width=1400] [--height=900] [--theme=light|dark|both] [--wait=ms] [--out=folder]
//     [--language=de] [--click="text or label of a button"]…
// Without a name it opens the gallery to you, until you stop it.
// Serves the sources as they are, so nothing has to be built first. Errors of the page are printed.
import { existsSync, mkdirSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { parseArgs } from 'node:util'
import { chromium } from 'playwright-core'
import { createServer } from 'vite'
import { BROWSERS, ROOT, findCommand, runScript } from './setup.mjs'

const { positionals, values } = parseArgs({
  allowPositionals: true,
  options: {
    width: { type: 'string', default: '1400' },
    height: { type: 'string', default: '900' },
    theme: { type: 'string', default: 'both' },
    wait: { type: 'string', default: '500' },
    variant: { type: 'string', default: '' },
    language: { type: 'string', default: 'en' },
    click: { type: 'string', multiple: true, default: [] },
    out: { type: 'string', default: join(tmpdir(), 'lumet-look') },
  },
})

await runScript(async () => {
  const server = await createServer({
    configFile: join(ROOT, 'apps/desktop/vite.config.ts'),
    cacheDir: join(ROOT, 'node_modules', `.vite-look-${process.pid}`),
    server: { port: 0, host: '127.0.0.1', hmr: false, ws: false, watch: null },
    logLevel: 'error',
  })
  await server.listen()
  const { port } = server.httpServer.address()
  if (positionals.length === 0) {
    console.log(`http://127.0.0.1:${port}/playground.html`)
    return
  }
  const browser = await chromium.launch({ executablePath: findCommand(BROWSERS), args: ['--disable-quic'] })
  mkdirSync(values.out, { recursive: true })
  for (const sample of positionals) {
    for (const theme of values.theme === 'both' ? ['light', 'dark'] : [values.theme]) {
      const page = await browser.newPage({
        viewport: { width: Number(values.width), height: Number(values.height) },
      })
      page.on('pageerror', (error) => console.log('page error:', error.message))
      page.on('console', (line) => {
        // The development server's own reload channel is off here.
        if (line.type() === 'error' && !/\[vite\]|WebSocket connection|favicon|404/.test(line.text()))
          console.log('console error:', line.text())
      })
      const isSample = existsSync(join(ROOT, 'apps/desktop/renderer/playground/samples', `${sample}.tsx`))
      const query = new URLSearchParams({
        [isSample ? 'sample' : 'entry']: sample,
        variant: values.variant,
        theme,
        language: values.language,
      })
      await page.goto(`http://127.0.0.1:${port}/playground.html?${query}`)
      await page.waitForSelector('#root > *')
      await page.waitForLoadState('networkidle')
      for (const name of values.click) {
        await page.getByRole('button', { name }).first().click()
        await page.waitForTimeout(200)
      }
      await page.waitForTimeout(Number(values.wait))
      const file = join(values.out, `${sample}-${theme}-${values.width}.png`)
      await page.screenshot({ path: file })
      console.log(file)
      await page.close()
    }
  }
  await browser.close()
  await server.close()
  const { rmSync } = await import('node:fs')
  rmSync(join(ROOT, 'node_modules', `.vite-look-${process.pid}`), { recursive: true, force: true })
})
