/*
 * Drives the gallery in a browser page that beforeAll opens once and all three tests share.
 * Listeners gather the page's errors for as long as it lives, and the tests go on from where the
 * one before left the page. The first clicks through the components, the second reloads, and the
 * third opens the page anew with a query.
 */
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { openAppPage } from '../../../../../tests/browser/app-page'

let page: Page
const errors: string[] = []

beforeAll(async () => {
  const app = await openAppPage({ server: { url: 'ws://127.0.0.1:9', token: '' }, file: 'playground.html' })
  // Without the desktop's bridge, whose place the gallery's own takes.
  page = await app.page
    .context()
    .browser()!
    // Small, since painting takes most of the time.
    .newPage({ viewport: { width: 900, height: 500 } })
  page.setDefaultTimeout(20_000)
  // The development server's own channel is off.
  const note = (text: string) => /WebSocket|\[vite\]|favicon/.test(text) || errors.push(text)
  page.on('pageerror', ({ message }) => note(message))
  page.on('console', (line) => {
    // The address is joined on so that the filter sees it too: a failed favicon may be named only
    // there.
    if (line.type() === 'error') note(`${line.text()} ${line.location().url}`)
  })
  await page.goto(app.page.url())
  await app.page.close()
})

/** Runs in the page, since each step from here would take longer than the drawing. */
async function showInAllVariants(component: HTMLElement): Promise<string> {
  // A frame callback runs before painting, so the timeout set inside it resolves the promise in a
  // later task.
  const drawn = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
  component.click()
  await drawn()
  const name = component.innerText
  if (document.querySelector('main h2')?.textContent !== name) throw new Error(`${name} is not shown`)
  // A dialog may be drawn outside the preview, so either of the two will do.
  if (!document.querySelector('[data-preview] > *, [role=dialog]')) throw new Error(`${name} draws nothing`)
  for (const variant of document.querySelectorAll<HTMLElement>('[data-variant]')) {
    variant.click()
    await drawn()
  }
  return name
}

test('every component is drawn in all its variants, and fetches nothing from elsewhere', async () => {
  const origin = new URL(page.url()).origin
  const elsewhere: string[] = []
  page.on('request', (request) => {
    if (/^https?:/.test(request.url()) && !request.url().startsWith(origin)) elsewhere.push(request.url())
  })
  // By their elements: an open dialog hides their roles.
  const components = page.locator('nav button')
  // Counting does not wait, so without this the loop could find no buttons and pass.
  await components.first().waitFor()
  const seen: Record<string, string[]> = {}
  for (let i = 0; i < (await components.count()); i++) {
    // Playwright sends the function to the page as source text: it can use its argument and the
    // page's globals, but nothing from this module.
    const name = await components.nth(i).evaluate(showInAllVariants)
    // Emptying the list here puts each error down to the component just shown.
    if (errors.length > 0) seen[name] = errors.splice(0)
  }
  expect(seen).toEqual({})
  expect(elsewhere).toEqual([])
})

test('what is chosen stays after a reload, and a changed value reaches the component', async () => {
  await page.getByRole('button', { name: 'SystemMessage' }).click()
  await page.getByLabel('content').fill('Hello from the gallery')
  await page.locator('[data-preview]').getByText('Hello from the gallery').waitFor()
  await page.evaluate(() =>
    localStorage.setItem('playground-preview-size', JSON.stringify({ width: 50, height: 700 })),
  )
  await page.reload()
  await page.getByRole('heading', { name: 'SystemMessage' }).waitFor()
  await page.locator('[data-preview]').getByText('This is a system message.').waitFor()
  // The stored width of 50 comes back as 100, the height of 700 unchanged.
  await page.getByText('100 × 700').waitFor()
})

test('developer tools are there before React, for those who ask for them', async () => {
  // React calls inject on the hook if it finds one while loading, so the title changes only if
  // this script ran first.
  await page.route('http://localhost:8097/', (route) =>
    route.fulfill({
      contentType: 'text/javascript',
      body: `__REACT_DEVTOOLS_GLOBAL_HOOK__ = { supportsFiber: true, inject: () => (document.title = 'Seen') }`,
    }),
  )
  await page.goto(`${new URL(page.url()).origin}/playground.html?devtools`)
  await page.getByRole('navigation').waitFor()
  expect(await page.title()).toBe('Seen')
})
