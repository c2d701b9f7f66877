/*
 * Checks which icon values are accepted, how an icon is chosen, and how one is downloaded and
 * found again. The downloads go to a small local server that replies with whatever the shared
 * `answer` holds, so a test sets it before it calls. Each test gets a new folder, which lets it
 * compare the full listing.
 */
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { downloadIcon, findIconFile } from './icon-files'
import { isEmoji, needsIconDownload, resolveIcon, validateIconValue } from './icon-values'

// The length limit counts UTF-16 units: seven fish with six joiners make 7 * 2 + 6 = 20 and pass,
// eight make 23 and fail. A plain heart or '#' lacks the variation selector. The flag and the
// thumb with a skin tone are two elements without a joiner between them, and the keycap ends in a
// character that is no element.
test.each([
  ['✅', true],
  ['❤\uFE0F', true],
  ['👨‍👩‍👧‍👦', true],
  [Array(7).fill('🐟').join('\u200D'), true],
  [Array(8).fill('🐟').join('\u200D'), false],
  ['❤', false],
  ['#', false],
  ['', false],
  ['🇫🇷', false],
  ['👍🏽', false],
  ['1\uFE0F\u20E3', false],
])('isEmoji(%j) is %j', (text, expected) => {
  expect(isEmoji(text)).toBe(expected)
})

// Spaces around the value are trimmed and the scheme may be in capitals. A bare file name is
// neither an emoji nor a URL, so it is refused too.
test.each([
  ['  ✅  ', '✅'],
  ['HTTPS://host/logo.png', 'HTTPS://host/logo.png'],
  ['./logo.svg', undefined],
  ['<svg/>', undefined],
  ['logo.png', undefined],
  ['ftp://host/logo.png', undefined],
  [42, undefined],
])('the icon value %j is taken as %j', (value, expected) => {
  expect(validateIconValue(value)).toBe(expected)
})

test('a URL wins over the file that was downloaded from it', () => {
  expect(resolveIcon('https://host/a.png', '/a/icon.png')).toEqual({
    type: 'url',
    value: 'https://host/a.png',
  })
  // 'logo.png' is neither an emoji nor a URL, so the local file is taken.
  expect(resolveIcon('logo.png', '/a/icon.png')).toEqual({ type: 'file', value: '/a/icon.png' })
  expect(needsIconDownload('https://host/a.png', '/a/icon.png')).toBe(false)
  expect(needsIconDownload('https://host/a.png', undefined)).toBe(true)
})

let server: Server
let origin: string
let folder: string
let answer: { status?: number; type: string; size?: number }
beforeAll(async () => {
  server = createServer((_request, response) => {
    response.writeHead(answer.status ?? 200, { 'Content-Type': answer.type })
    response.end(answer.size ? Buffer.alloc(answer.size) : 'image')
  })
  // Port 0 lets the system choose a free port, which is known only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
afterAll(() => {
  // Connections that are kept alive would otherwise hold up the closing of the server.
  server.closeAllConnections()
  server.close()
})
beforeEach(() => {
  folder = mkdtempSync(join(homedir(), 'icons-'))
})

// The content type wins over the extension in the URL, and '.svg' is the last resort. The
// 6,000,000 bytes are above the limit of 5,242,880.
test.each([
  [{ type: 'image/svg+xml; charset=utf-8' }, '/logo.png', 'icon.svg'],
  [{ type: 'application/octet-stream' }, '/logo.JPEG?v=1', 'icon.jpg'],
  [{ type: 'application/octet-stream' }, '/logo', 'icon.svg'],
  [{ type: 'text/html; charset=utf-8' }, '/logo.png', undefined],
  [{ type: 'image/png', status: 404 }, '/logo.png', undefined],
  [{ type: 'image/png', size: 6_000_000 }, '/logo.png', undefined],
])('an answer %j for %s is stored as %s', async (given, path, name) => {
  answer = given
  const stored = await downloadIcon(folder, origin + path)
  expect(stored).toBe(name ? join(folder, name) : null)
  // After a failure the folder must be empty, without a partial or temporary file.
  expect(readdirSync(folder)).toEqual(name ? [name] : [])
  if (stored) expect(readFileSync(stored, 'utf8')).toBe('image')
})

test('gives null when there is no server or no folder', async () => {
  answer = { type: 'image/png' }
  // Here the download works and the writing fails; below, the connection itself fails.
  expect(await downloadIcon(join(folder, 'missing'), `${origin}/a.png`)).toBeNull()
  expect(await downloadIcon(folder, 'http://127.0.0.1:1/a.png')).toBeNull()
})

test('finds the icon file by the order of the extensions', () => {
  expect(findIconFile(folder)).toBeUndefined()
  // The GIF is written first, to show that the order of the extensions decides and not that of
  // creation.
  writeFileSync(join(folder, 'icon.gif'), '')
  writeFileSync(join(folder, 'icon.png'), '')
  expect(findIconFile(folder)).toBe(join(folder, 'icon.png'))
})
