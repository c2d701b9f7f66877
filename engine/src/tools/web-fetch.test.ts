/*
 * Runs the fetch tool against a small local server that answers in three ways: with a redirect to
 * another host, with the first bytes of a PDF, or with text that has no end. The title that shows
 * an address and the conversion of HTML to text are tested directly, without the server.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { htmlToText } from './html-to-text'
import type { ToolContext } from './tool'
import { webFetchTool } from './web-fetch'

const server = createServer(({ url }, response) => {
  if (url === '/away') return response.writeHead(302, { location: 'http://localhost:1/?key=1' }).end()
  // No content type is sent, so that only the bytes can tell what it is.
  if (url === '/report') return void response.end('%PDF-1.7 ...')
  response.writeHead(200, { 'content-type': 'text/plain' })
  // Each piece is written by the callback of the one before, so the endless answer does not pile
  // up in memory.
  const piece = Buffer.alloc(1024 * 1024, 'x')
  // After the client has gone, Node 26 fails each piece at once, and still calls the answer writable.
  const more = (error?: Error | null) => !error && response.writable && response.write(piece, more)
  more()
})
// Port 0 lets the system choose a free one, which the tests read from `address()` once the server
// listens.
beforeAll(() => new Promise<void>((resolve) => void server.listen(0, '127.0.0.1', resolve)))
afterAll(() => {
  server.close()
  // `close` only refuses new connections; one that is still open would keep the server alive.
  server.closeAllConnections()
})

test('a page without an end is given up', async () => {
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  const context = { signal: new AbortController().signal } as ToolContext
  await expect(webFetchTool.run({ url }, context)).rejects.toThrow('larger than')
})

test('a document is told from a text, whatever its server calls it', async () => {
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/report`
  const context = { signal: new AbortController().signal, session: { mode: 'default' } } as ToolContext
  await expect(webFetchTool.run({ url }, context)).rejects.toThrow('a .pdf file')
})

test('a page of a host that the user agreed to leads to no other', async () => {
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/away`
  // The mode matters here, as `yolo` would let the redirect pass.
  const context = { signal: new AbortController().signal, session: { mode: 'default' } } as ToolContext
  await expect(webFetchTool.run({ url }, context)).rejects.toThrow('leads to another site')
})

// The last one is an address written as a single number: 127 × 2^24 + 1 = 2130706433.
test.each([
  ['https://Example.com/a?b', 'https://Example.com/a?b'],
  // The first letters are Cyrillic.
  ['https://раураl.com/login', 'https://раураl.com/login → xn--l-7sba6dbr.com'],
  ['https://раураl.com/?xn--l-7sba6dbr.com', 'https://раураl.com/?xn--l-7sba6dbr.com → xn--l-7sba6dbr.com'],
  ['https://bank.example@evil.example/', 'https://bank.example@evil.example/ → evil.example'],
  ['http://2130706433/', 'http://2130706433/ → 127.0.0.1'],
])('who agrees to %s sees where it leads', (url, shown) => {
  expect(webFetchTool.title({ url })).toBe(shown)
})

test('of a page, the text is left, with the addresses of its links and the cells of its tables', () => {
  const page = `<!doctype html><title>Shop</title><style>a { color: red }</style><!-- <p>old</p> -->
    <h1>Prices</h1><script>if (a < b) document.write('<p>ad</p>')</script>
    <p>See <a class="x" href="https://example.com/a?b=1&amp;c">the <b>list</b></a> &amp; more&#33;</p>

    <table><tr><th>Region<th>Sales<tr><td rowspan="2"><p>North</p></td>
      <td>12<sup><a href="#note">1)</a></sup></td></tr><tr><td>7</td></tr>
      <tr><td colspan=2>All<td>19</table>

    <p>Now <del>20</del><ins>15</ins></p><PRE class="a b">Region  Old  New
  East         <b>7</b></PRE>
    <p>End<svg><text>logo</text>`
  // Merged cells keep their place in the row, by a mark or an empty cell, so that 7 still stands
  // under Sales.
  expect(htmlToText(page)).toBe(
    'Shop\nPrices\n\nSee the list (https://example.com/a?b=1&c) & more!\n\n| Region | Sales\n| North | 12^1)\n| [merged with above] | 7\n| All | | 19\n\nNow ~~20~~15\nRegion  Old  New\n  East         7\n\nEnd',
  )
})

// With 200,000 repeats, a search that starts anew at each piece and runs to the end would take
// time by the square of the length.
test.each(['<script ', '<a href="https:', '<!--', '</a', '<', 'a', '\r', ' \n\t', '&'])(
  'a page of nothing but %j is soon read',
  (piece) => {
    const start = performance.now()
    htmlToText(`<${piece.repeat(200_000)}`)
    expect(performance.now() - start).toBeLessThan(3000)
  },
)
