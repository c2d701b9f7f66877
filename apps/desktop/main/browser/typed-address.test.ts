/*
 * Checks what typed text leads to: an address, a local file, a search or a refusal.
 */
import { BRAND } from '@lumet/shared/config/branding'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { expect, test } from 'vitest'
import { toAddress } from './typed-address'

// `example.com:8080` would also pass as a scheme with a colon, so it shows that hosts are tried
// first. `增长。为什么？` is no address in half width either, and is searched for as typed.
test.each([
  ['example.com/a?b', 'https://example.com/a?b'],
  ['example.com:8080', 'https://example.com:8080'],
  ['localhost:3000/x', 'http://localhost:3000/x'],
  ['192.168.0.1', 'http://192.168.0.1'],
  [' HTTP://a.test ', 'HTTP://a.test'],
  ['www。a。test：8080／x', 'https://www.a.test:8080/x'],
  ['https://a.test/说明，一', 'https://a.test/说明，一'],
  ['增长。为什么？', `${BRAND.searchUrl}${encodeURIComponent('增长。为什么？')}`],
  ['http://desk.test/guests?name=Ann Lee', 'http://desk.test/guests?name=Ann Lee'],
  ['about:blank', 'about:blank'],
  ['数据.example/表', 'https://数据.example/表'],
  ['例子.中国', 'https://例子.中国'],
  ['第3.5版', `${BRAND.searchUrl}${encodeURIComponent('第3.5版')}`],
  ['/home/ann/报告 #1.html', 'file:///home/ann/%E6%8A%A5%E5%91%8A%20%231.html'],
  ['~/a.html', pathToFileURL(join(homedir(), 'a.html')).href],
  ['why: a question', `${BRAND.searchUrl}why%3A%20a%20question`],
  ['sales & tax', `${BRAND.searchUrl}sales%20%26%20tax`],
])('%s leads to %s', (typed, address) => {
  expect(toAddress(typed)).toBe(address)
})

// None of these has a space, so they count as schemes; `why: a question` above has spaces and
// becomes a search.
test.each([
  'javascript:alert(1)',
  'chrome://settings',
  'data:text/html,x',
  'about:flags',
  'view-source:a.test',
])('%s is refused', (typed) => {
  expect(() => toAddress(typed)).toThrow(`The browser does not open ${typed}`)
})
