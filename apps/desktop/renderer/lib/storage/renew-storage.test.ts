/*
 * Starts a real browser several times on one profile and checks that stored text outlives a
 * restart although the storage's log is damaged. Each visit reads what the one before it left and
 * then stores its own text, so the visits only make sense in this order. `renewStorage` itself
 * runs in the test's process, with its storage calls passed on to the page.
 */
import { appendFileSync, readdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'
import { BROWSERS, findCommand } from '../../../../../scripts/setup.mjs'
import { renewStorage } from './renew-storage'

/**
 * Local storage belongs to an origin, so all visits use the same address. The route answers it,
 * and no server has to listen there.
 */
const SITE = 'http://127.0.0.1:9/'
const profile = join(homedir(), 'profile')

/** Gives what the page had stored, and stores another text. */
async function visit(text: string, begin?: (page: Page) => Promise<unknown>): Promise<string | null> {
  const browser = await chromium.launchPersistentContext(profile, {
    executablePath: findCommand(BROWSERS) ?? undefined,
    args: ['--enable-aggressive-domstorage-flushing'],
  })
  await browser.route(SITE, (route) => route.fulfill({ contentType: 'text/html', body: '' }))
  const page = await browser.newPage()
  await page.goto(SITE)
  await begin?.(page)
  const before = await page.evaluate((value) => {
    const stored = localStorage.getItem('sql')
    localStorage.setItem('sql', value)
    return stored
  }, text)
  await browser.close()
  return before
}

/** As in the page itself. */
async function renewIn(page: Page): Promise<void> {
  // A mock, so that the wait below can see when the filler is removed again.
  const removeItem = vi.fn((key: string) => page.evaluate((name) => localStorage.removeItem(name), key))
  const setItem = (...item: [string, string]) =>
    void page.evaluate(([key, value]) => localStorage.setItem(key, value), item)
  vi.stubGlobal('localStorage', { setItem, removeItem })
  renewStorage()
  // The removal comes 3000 ms after the filler is stored, longer than `waitFor` waits by default.
  await vi.waitFor(() => expect(removeItem).toHaveBeenCalled(), 10_000)
}

test('what pages store outlives the next start also behind a damaged place', async () => {
  await visit('one')
  const folder = join(profile, 'Default/Local Storage/leveldb')
  const log = readdirSync(folder).find((name) => name.endsWith('.log'))!
  appendFileSync(join(folder, log), 'cut off by a full disk')
  // 'one' lies before the damage and is still read, while 'two' is now written behind it.
  expect(await visit('two')).toBe('one')
  // The browser alone would lose it with each start.
  expect(await visit('three', renewIn)).toBe('one')
  expect(await visit('four')).toBe('three')
})
