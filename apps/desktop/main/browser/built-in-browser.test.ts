/*
 * Runs the whole app against a small local site and drives its built-in browser as a user and an
 * agent would. One app, window and site serve all tests, and they build on one another in order:
 * the first opens the page beside the chat, and later ones type into the address field that then
 * stands there. The site's pages write what happened to them into their title, and the tests wait
 * for it in the panel's heading.
 */
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { getConfigDir } from '@lumet/shared/config/user-folder'
import { startWholeApp, type WholeApp } from '../../../../tests/whole-app'
import type { Win } from '../../shell/shell-types'

/**
 * The key is the request's exact path; any other path gets an empty page with status 200. The
 * fixed heights decide where the tests click: in '/asks' the four elements are 40 pixels high
 * each, so y 20, 60, 90 and 140 hit the prompt, the file field, the download and the copy button.
 */
const SITE: Record<string, string> = {
  '/': `<title>Orders</title><body style="margin:0"><form onsubmit="document.title = 'Sent ' + name.value; return false">
    <input name="name" aria-label="Name" style="display:block;width:300px;height:40px" autofocus
      onkeydown="if (event.key === '?') document.title = 'Help'"></form>`,
  '/search': '<title>Search</title><input autofocus oninput="document.title = value">',
  '/slow': '<title>At last</title>',
  '/worker': `<title>Waiting</title><script>
    new Worker('/worker.js').onmessage = ({ data }) => (document.title = data)</script>`,
  '/worker.js': `postMessage('Worked out')`,
  '/asks': `<title>Asking</title><style>body { margin: 0 } body > * { display: block; width: 200px; height: 40px }</style>
    <button onclick="document.title = prompt('Who?', 'Bob')">ask</button>
    <input type="file" onchange="document.title = this.files[0].name">
    <a href="data:,x" download="list.csv">save</a>
    <button onclick="navigator.clipboard.writeText('copied words')">copy</button>`,
}

let app: WholeApp
let window: Win
let site: Server
let address: string
/** Whether the slow page is answered. */
let isReady = false

beforeAll(async () => {
  site = createServer(({ url = '', headers }, response) => {
    // The request stays open without a reply, so the page keeps loading until it is stopped.
    if (url === '/slow' && !isReady) return
    const login = `Basic ${Buffer.from('ann:secret').toString('base64')}`
    if (url === '/asks' && headers.authorization !== login) {
      return void response.writeHead(401, { 'www-authenticate': 'Basic' }).end('Who are you?')
    }
    const type = url.endsWith('.js') ? 'text/javascript' : 'text/html'
    response.writeHead(200, { 'content-type': type }).end(SITE[url] ?? '')
  }).listen(0, '127.0.0.1')
  await new Promise((resolve) => site.once('listening', resolve))
  address = `http://localhost:${(site.address() as AddressInfo).port}`
  app = await startWholeApp({
    // A request with tools gets the chat's answer: its link starts the first test, and its SQL
    // block gives the worker test something to colour.
    fallback: ({ tools }) => ({
      text: tools ? `See [the orders](${address}/).\n\n\`\`\`sql\nselect 1\n\`\`\`` : 'Orders',
    }),
  })
  window = app.shell.windows()[0]!
  await app.until(window, `typeof desktopApi === 'object'`)
  await app.evaluate(window, `desktopApi.deferSetup()`)
})

afterAll(async () => {
  await app.end()
  site.close()
})

const COMPOSER = '[contenteditable], form textarea'

async function ask(question: string): Promise<void> {
  await app.until(window, `!!document.querySelector('${COMPOSER}')`)
  await app.click(window, COMPOSER)
  app.type(question)
  app.press('Return')
}

const showsTitle = (title: string) =>
  app.until(window, `document.querySelector('aside h2')?.textContent === '${title}'`)

test('a link of a chat opens beside it, and the user works in the page', async () => {
  await ask('Where?')
  const link = `a[href^="${address}"]`
  await app.until(window, `!!document.querySelector('${link}')`)
  await app.click(window, link)
  await showsTitle('Orders')
  // The page is shown as a picture, and the click at 50, 20 lands in the 300 by 40 name field only
  // once that picture has loaded.
  await app.until(window, `document.querySelector('aside img')?.naturalWidth > 300`)
  await app.click(window, 'aside img', { x: 50, y: 20 })
  app.type('Ann W')
  app.press('Return')
  await showsTitle('Sent Ann W')
  app.type('?')
  await showsTitle('Help')
  // The field holds 'Ann W?' now. Taking the question mark away and sending again gives the former
  // title, which proves that the key was typed into the page as well as heard by it.
  app.press('BackSpace', 'Return')
  await showsTitle('Sent Ann W')
  // All keys are the page's, but for those that lead back into the chat.
  app.press('ctrl+3')
  await app.until(window, `document.activeElement.matches('${COMPOSER}')`)
  // The page is still there after a reload of the app's own.
  window.reload()
  await showsTitle('Sent Ann W')
  await app.until(window, `document.querySelector('aside img')?.naturalWidth > 300`)
})

test("workers run, in the app's own window and in the page beside it", async () => {
  await app.until(window, `!!document.querySelector('[data-transcript] pre span[style*="color"]')`)
  await app.click(window, 'aside form input')
  app.type(`${address}/worker`)
  app.press('Return')
  await showsTitle('Worked out')
})

test('who has entered an address types on in its page', async () => {
  await app.click(window, 'aside form input')
  app.type(`${address}/search`)
  app.press('Return')
  await showsTitle('Search')
  // No click comes before this: the focus must have moved from the address field to the page's own
  // field.
  app.type('ann')
  await showsTitle('ann')
})

test('a page that does not come can be stopped and tried again', async () => {
  const field = 'aside form input'
  await app.click(window, field)
  app.type(`${address}/slow`)
  app.press('Return')
  const stop = 'aside [aria-label="Stop loading"]'
  await app.until(window, `!!document.querySelector('${stop}')`)
  await app.click(window, stop)
  await app.until(window, `!document.querySelector('${stop}')`)
  isReady = true
  // The field still holds the slow address, so Return alone asks for it again, and this time the
  // server replies.
  await app.click(window, field)
  app.press('Return')
  await showsTitle('At last')
  expect(await app.evaluate(window, `document.querySelectorAll('[data-sonner-toast]').length`)).toBe(0)
})

test('a page asks its user for a login, for words and for files, and they get what it saves and copies', async () => {
  const answer = async (...texts: string[]) => {
    await app.until(window, `!!document.querySelector('html > div')`)
    // The next one may follow at once.
    await app.evaluate(window, `document.querySelector('html > div').id = 'answered'`)
    for (const [index, text] of texts.entries()) {
      if (index > 0) app.press('Tab')
      app.type(text)
    }
    app.press('Return')
    // Waiting for the marked element to go, rather than for any such element, matters after
    // 'wrong': the server refuses again, and the next login question may already be there.
    await app.until(window, `!document.querySelector('#answered')`)
  }
  await app.click(window, 'aside form input')
  app.type(`${address}/asks`)
  app.press('Return')
  await answer('ann', 'wrong')
  await answer('ann', 'secret')
  await showsTitle('Asking')
  await app.click(window, 'aside img', { x: 50, y: 20 })
  // The prompt offers 'Bob'; the title has to become 'Ann' and not 'BobAnn', so typing must
  // replace the offered text.
  await answer('Ann')
  await showsTitle('Ann')
  const filePaths = [join(getConfigDir(), 'config.json')]
  vi.spyOn(app.shell, 'openDialog').mockResolvedValue({ canceled: false, filePaths })
  await app.click(window, 'aside img', { x: 50, y: 60 })
  await showsTitle('config.json')
  await app.click(window, 'aside img', { x: 10, y: 90 })
  await app.until(window, `document.querySelector('[data-sonner-toast]')?.textContent.includes('list.csv')`)
  // What its buttons copy is the user's to paste.
  await app.click(window, 'aside img', { x: 50, y: 140 })
  // The copied text may arrive late, so the paste is repeated until it fits; ctrl+a makes a new
  // try replace the one before.
  await vi.waitFor(async () => {
    await app.click(window, 'aside form input')
    app.press('ctrl+a', 'ctrl+v')
    expect(await app.evaluate(window, `document.querySelector('aside form input').value`)).toBe(
      'copied words',
    )
  })
})

test('the agent works in a window of its own until the user stops it', async () => {
  const guide = { name: 'read_file', arguments: { path: join(getConfigDir(), 'docs/browser-tools.md') } }
  const commands = [`open --foreground; navigate ${address}/`, 'find name', 'fill @e2 Agent; key Enter']
  const calls = commands.map((command) => ({ name: 'mcp__session__browser_tool', arguments: { command } }))
  const steps = [guide, ...calls]
  app.model.fallback = ({ tools }) => {
    // Requests without tools must not use up a step. After the four steps the model talks on
    // slowly, which keeps the agent at work until the user stops it.
    const call = tools && steps.shift()
    return call ? { toolCalls: [call] } : { text: 'Working on it. '.repeat(200), pieceDelay: 200 }
  }
  await ask('Do it')
  await app.until(window, `!!document.querySelector('form button .animate-slide-through')`)
  await vi.waitFor(() => expect(app.shell.windows()).toHaveLength(2))
  const pane = app.shell.windows().find((each) => each !== window)!
  await app.until(pane, `document.title === 'Sent Agent' && !!document.querySelector('[role=status]')`)
  expect(await app.evaluate(pane, `typeof desktopApi`)).toBe('undefined')
  await app.click(pane, 'img', { x: 50, y: 20 })
  // Typed while the agent still works, this must not reach the page: the last title has no 'User'
  // in it.
  app.type('User')

  await app.click(window, '[aria-label="Stop response"]')
  await app.until(pane, `!document.querySelector('[role=status]')`)
  // At x 200 the click is right of the short text, so the caret goes to its end and 'Agent'
  // becomes 'Agent and user'.
  await app.click(pane, 'img', { x: 200, y: 20 })
  app.type(' and user')
  app.press('Return')
  await app.until(pane, `document.title === 'Sent Agent and user'`)
  // Tab never leads out of the page.
  app.press('ctrl+l')
  await app.until(pane, `document.activeElement.matches('form input')`)
})
