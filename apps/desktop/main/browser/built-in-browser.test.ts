import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, test } from 'vitest'
import { startWholeApp, type WholeApp } from '../../../../tests/whole-app'

const SITE: Record<string, string> = {
  '/': `<title>Orders</title><body style="margin:0"><form onsubmit="document.title = 'Sent ' + name.value; return false">
    <input name="name" style="display:block;width:300px;height:40px" autofocus></form>`,
}

let app: WholeApp
let site: Server
let address: string

beforeAll(async () => {
  site = createServer(({ url = '' }, response) => {
    response.writeHead(200, { 'content-type': 'text/html' }).end(SITE[url] ?? '')
  }).listen(0, '127.0.0.1')
  await new Promise((resolve) => site.once('listening', resolve))
  address = `http://localhost:${(site.address() as AddressInfo).port}`
  app = await startWholeApp({
    fallback: ({ tools }) => ({ text: tools ? `See [the orders](${address}/).` : 'Orders' }),
  })
})

afterAll(async () => {
  await app.end()
  site.close()
})

test('a link of a chat opens beside it, and the user works in the page', async () => {
  const [window] = app.shell.windows()
  await app.until(window!, `typeof desktopApi === 'object'`)
  await app.evaluate(window!, `desktopApi.deferSetup()`)
  await app.until(window!, `!!document.querySelector('[contenteditable], textarea')`)
  await app.click(window!, '[contenteditable], textarea')
  app.type('Where?')
  app.press('Return')
  const link = `a[href^="${address}"]`
  await app.until(window!, `!!document.querySelector('${link}')`)
  await app.click(window!, link)
  await app.until(window!, `document.querySelector('aside h2')?.textContent === 'Orders'`)
  await app.until(window!, `document.querySelector('aside img')?.naturalWidth > 300`)
  await app.click(window!, 'aside img', { x: 50, y: 20 })
  app.type('Ann W')
  app.press('Return')
  await app.until(window!, `document.querySelector('aside h2')?.textContent === 'Sent Ann W'`)
})
