/*
 * Drives real browser pages through one PaneSet that all tests share, against a small local server
 * and `data:` addresses. `openPane` gives a pane whose page has loaded; tests then act through
 * `input` or the browser's protocol and look at the result with `read`, mostly in a `waitFor`,
 * since the browser works in a process of its own. `popups` and the outer `asked` gather across
 * tests, so a test that counts in them has to empty them first.
 */
import { readdirSync, writeFileSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { findBrowser } from './find-browser'
import { PaneSet } from './pane-set'
import type { Pane, PaneHost } from './shell-types'

/**
 * A path that is missing here is answered with status 200 and no body, which is how the sound test
 * gets an empty page from `/`.
 */
const PAGES: Record<string, string> = {
  '/start': `<title>Start</title><body style="margin:0">
    <a id="tab" href="/next" target="_blank">tab</a>
    <a id="named" href="/next" target="other">named</a>
    <button id="opened" onclick="window.open('/next')">opened</button>
    <a id="mail" href="mailto:a@b.example">mail</a>
    <a id="away" href="/away">away</a>
    <button id="filled" onclick="window.open('').document.title = 'Filled'">filled</button>
    <button id="popup" onclick="open('/next', 'small', 'width=300,height=200')">popup</button>
    <div id="drag" draggable="true" ondragstart="event.dataTransfer.setData('text/plain', 'dragged')">drag</div>
    <div id="drop" ondragover="event.preventDefault()" ondrop="this.textContent = event.dataTransfer.getData('text/plain')">drop</div>`,
  '/next': '<title>Next</title>',
  '/files': `<button id="save" onclick="save('clicked')">save</button><script>
    const save = (name) => Object.assign(document.createElement('a'), { href: 'data:,x', download: name }).click()
    for (const name of ['a', 'b', 'c']) setTimeout(save, 100, name)</script>`,
}

let server: Server
let origin: string
let panes: PaneSet
/** In the protocol's sum of modifiers. */
const CONTROL = 2
const popups: Pane[] = []
/**
 * The paths that the server was asked for, in order. Two tests below have an `asked` of their own
 * that hides this one.
 */
const asked: string[] = []

beforeAll(async () => {
  server = createServer(({ url = '' }, response) => {
    asked.push(url)
    // Both addresses answer with a redirect that a pane must not follow: one leads to another
    // program, the other to a host name with a space, which is no valid address.
    const location = { '/away': 'mailto:a@b.example', '/nowhere': 'http://no host/' }[url]
    if (location) return void response.writeHead(302, { location }).end()
    response.writeHead(200, { 'content-type': 'text/html' }).end(PAGES[url])
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const command = { program: findBrowser(undefined), profile: join(homedir(), 'panes'), flags: [] }
  // The last argument is the folder for downloads, whose files the test about saving counts.
  panes = new PaneSet(() => command, 'http://127.0.0.1:1', join(homedir(), 'Downloads'))
})

afterAll(async () => {
  await panes.close()
  server.close()
})

async function openPane(
  url: string,
  allowFile = (_file: string) => false,
  host: Partial<PaneHost> = {},
): Promise<Pane> {
  // `host` is spread first, so `allowFile` and `onPopup` below win over it. A test that wants its
  // own `allowFile` passes it as the second argument.
  const pane = await panes.open({
    ...host,
    allowFile: (file) => Promise.resolve(allowFile(file)),
    onPopup: (popup) => popups.push(popup),
  })
  await pane.protocol('Page.navigate', { url })
  await vi.waitFor(async () => expect(await read(pane, 'document.readyState')).toBe('complete'))
  return pane
}

/**
 * The protocol puts a `value` in its answer for primitives, while other objects come as a mere
 * reference. Expressions should therefore end in a string, number, boolean or null; a promise is
 * not awaited and gives undefined.
 */
async function read(pane: Pane, expression: string): Promise<unknown> {
  const { result } = await pane.protocol<{ result: { value: unknown } }>('Runtime.evaluate', {
    expression,
  })
  return result.value
}

/**
 * The two numbers are joined into one string because `read` brings back primitives only. A box at
 * x 10 with a width of 40 gives 30. `root` is an expression too, so that elements in a shadow root
 * can be found; `id` may go on as a longer selector. Nothing is scrolled, so the element must be
 * in view.
 */
async function centre(pane: Pane, id: string, root = 'document'): Promise<{ x: number; y: number }> {
  const box = `(({ x, y, width, height }) => [x + width / 2, y + height / 2].join())(${root}.querySelector('#${id}').getBoundingClientRect())`
  const [x, y] = String(await read(pane, box))
    .split(',')
    .map(Number)
  return { x: x!, y: y! }
}

async function click(pane: Pane, id: string, modifiers = 0): Promise<void> {
  await clickAt(pane, await centre(pane, id), modifiers)
}

async function clickAt(pane: Pane, place: { x: number; y: number }, modifiers = 0): Promise<void> {
  for (const type of ['mousePressed', 'mouseReleased'] as const)
    await pane.input({ type, ...place, button: 'left', clickCount: 1, modifiers })
}

const title = (pane: Pane) => read(pane, 'document.title')

/** The heights and widths of the pane's pictures, as they come. */
async function watchPictures(pane: Pane, density: number) {
  // The pictures are served through `pictureRoute` under the key that ends the pane's address for
  // them, so a bare server in front of it is enough to watch them.
  const key = pane.pictureUrl.split('/').at(-1)!
  const viewer = createServer((request, response) => void panes.pictureRoute(request, response, key))
  await new Promise<void>((resolve) => viewer.listen(0, '127.0.0.1', resolve))
  const { port } = viewer.address() as AddressInfo
  const { body } = await fetch(`http://127.0.0.1:${port}/?density=${density}`)
  const sizes: number[][] = []
  const reading = (async () => {
    // Latin-1 makes one character of each byte, so the pattern below can search binary data. All
    // pieces are kept in one string, as a picture's head may be split between two of them.
    let pictures = ''
    for await (const piece of body!) {
      pictures += Buffer.from(piece).toString('latin1')
      // They stand behind the mark that begins a frame.
      const found = [...pictures.matchAll(/\xff\xc0..\x08(..)(..)/gs)].slice(sizes.length)
      // The heads found earlier were cut off by `slice`, so only new ones are added. A JPEG head
      // names the height before the width: a page 300 wide and 200 high gives [200, 300].
      for (const [, ...texts] of found) {
        sizes.push(texts.map((text) => Buffer.from(text, 'latin1').readUInt16BE()))
      }
    }
  })()
  // Closing the pane must come first: `reading` ends only with the stream of pictures, and would
  // otherwise be awaited for ever.
  const close = async () => {
    pane.close()
    await reading
    viewer.close()
  }
  return { sizes, close }
}

test('on a fine screen, a page at rest is shown once more with all its pixels', async () => {
  const pane = await openPane(`${origin}/start`)
  pane.resize(300, 200)
  const { sizes, close } = await watchPictures(pane, 2)
  await vi.waitFor(() => expect(sizes.at(-1)).toEqual([400, 600]))
  // At density 2 the 300 by 200 page ends as 600 by 400. The picture just before must still have
  // the plain size, so the fine one comes as an addition and not in place of it.
  expect(sizes.at(-2)).toEqual([200, 300])
  await close()
})

test('a page that is resized again and again, also while its picture is taken, is shown in its last size', async () => {
  const pane = await openPane(`${origin}/start`)
  const { sizes, close } = await watchPictures(pane, 1)
  for (const width of [300, 400, 500, 600]) {
    // Left pending on purpose, so that both changes of size fall into the time of a screenshot. In
    // the first round the page goes to 350 and 10 ms later to 300, and the last picture must be
    // 300 wide.
    const picture = pane.protocol('Page.captureScreenshot', {})
    pane.resize(width + 50, 200)
    await sleep(10)
    pane.resize(width, 200)
    await picture
    await vi.waitFor(() => expect(sizes.at(-1)).toEqual([200, width]), { timeout: 5000 })
    // The picture alone could be right while the page is still laid out for another width.
    expect(await read(pane, 'innerWidth')).toBe(width)
  }
  await close()
})

test('a picture comes also when another page takes the place of the one that it was asked of', async () => {
  const pane = await openPane(`${origin}/start`)
  pane.resize(300, 200)
  const clip = { x: 0, y: 0, width: 300, height: 200, scale: 2 }
  for (let i = 0; i < 10; i++) {
    const loading = pane.protocol('Page.navigate', {
      url: i % 2 ? `${origin}/start` : 'data:text/html,Elsewhere',
    })
    const pictures = []
    for (let moment = 0; moment < 6; moment++) {
      // Between two pages there is none.
      pictures.push(pane.protocol('Page.captureScreenshot', { clip }).catch(() => {}))
      await sleep(4)
    }
    // Nothing is compared here. A screenshot may fail, but it has to settle: one that is never
    // answered would hold up this line until the test times out.
    await Promise.all([loading, ...pictures])
  }
  pane.close()
})

test('a site knows its user again after all pages were closed', async () => {
  const pane = await openPane(`${origin}/start`)
  // Set without an expiry, this is a session cookie, which a browser normally forgets when its
  // session ends. Reading it in the next pane shows that closing the last one doesn't cost users
  // their login.
  await read(pane, `document.cookie = 'user=ann'`)
  pane.close()
  await new Promise<void>((resolve) => pane.onClosed(resolve))
  const next = await openPane(`${origin}/start`)
  expect(await read(next, 'document.cookie')).toBe('user=ann')
  next.close()
})

test('links stay in the pane, and only a window with a size of its own becomes another one', async () => {
  const pane = await openPane(`${origin}/start`)
  // `mail` leads straight to another program, `away` only by the server's redirect. That nothing
  // happens can't be waited for, hence the fixed pause before the title is checked.
  for (const id of ['mail', 'away']) {
    await click(pane, id)
    await new Promise((resolve) => setTimeout(resolve, 300))
    expect(await title(pane)).toBe('Start')
  }
  // The redirect's address can't be parsed, so `decideRequest` catches the error and lets the
  // request fail as `Aborted`, which the browser reports in this text.
  const lost = pane.protocol('Page.navigate', { url: `${origin}/nowhere` })
  await expect(lost).resolves.toMatchObject({ errorText: 'net::ERR_ABORTED' })
  await click(pane, 'popup')
  await vi.waitFor(async () => expect(popups).toHaveLength(1))
  await vi.waitFor(async () => expect(await title(popups[0]!)).toBe('Next'))
  expect(await read(popups[0]!, 'opener !== null')).toBe(true)
  // Opened without an address and filled by its opener, this window has to be a real one that the
  // script gets hold of, and so becomes a pane too.
  await click(pane, 'filled')
  await vi.waitFor(async () => expect(popups).toHaveLength(2))
  expect(await title(popups[1]!)).toBe('Filled')
  // `splice` also empties the list, on which the check for no further popups relies.
  for (const popup of popups.splice(0)) popup.close()
  // The popup has fetched `/next` already. From here on, four ways of opening it must make four
  // requests; a fifth would mean that some page loaded it unseen.
  asked.length = 0
  for (const [id, modifiers] of [['tab'], ['tab', CONTROL], ['named'], ['opened']] as const) {
    await click(pane, id, modifiers)
    await vi.waitFor(async () => expect(await title(pane)).toBe('Next'), 5000)
    await pane.protocol('Page.navigate', { url: `${origin}/start` })
    await vi.waitFor(async () => expect(await title(pane)).toBe('Start'))
  }
  expect(popups).toEqual([])
  expect(asked.filter((url) => url === '/next')).toHaveLength(4)
  pane.close()
})

test('pages process sound', async () => {
  const pane = await openPane(`${origin}/`)
  // `read` doesn't wait for the promise, so the title tells when the module has loaded.
  const load = `new AudioContext().audioWorklet.addModule('data:text/javascript,').then(() => (document.title = 'Heard'))`
  await read(pane, load)
  await vi.waitFor(async () => expect(await title(pane)).toBe('Heard'))
})

test('what is dragged arrives', async () => {
  const pane = await openPane(`${origin}/start`)
  const [from, to] = [await centre(pane, 'drag'), await centre(pane, 'drop')]
  await pane.input({ type: 'mousePressed', ...from, button: 'left', buttons: 1, clickCount: 1 })
  // A browser starts a drag only once the pointer has moved with the button down, hence the steps.
  // Both boxes have the same centre in x, so the extra term alone shifts the pointer sideways: by
  // 3, 6 and 10 pixels.
  for (const part of [0.3, 0.6, 1]) {
    const [x, y] = [from.x + (to.x - from.x) * part + 10 * part, from.y + (to.y - from.y) * part]
    await pane.input({ type: 'mouseMoved', x, y, button: 'left', buttons: 1 })
    await new Promise((resolve) => setTimeout(resolve, 30))
  }
  await pane.input({ type: 'mouseReleased', ...to, button: 'left', clickCount: 1 })
  await vi.waitFor(async () => expect(await read(pane, 'drop.textContent')).toBe('dragged'))
  pane.close()
})

test('a page shows the pinyin that is being typed, and the chosen word in its place', async () => {
  const pane = await openPane('data:text/html,<input id="field" autofocus>')
  await click(pane, 'field')
  const value = () => read(pane, 'field.value')
  // The second text replaces the first: the field holds `ni` and not `nni`.
  for (const compose of ['n', 'ni']) await pane.input({ compose })
  await vi.waitFor(async () => expect(await value()).toBe('ni'))
  await pane.input({ insert: '你' })
  await pane.input({ compose: 'hao' })
  // An empty composition drops `hao` again, so only the word that was inserted remains.
  await pane.input({ compose: '' })
  await vi.waitFor(async () => expect(await value()).toBe('你'))
  pane.close()
})

test('Escape brings a page back from the full screen, and closes nothing in it', async () => {
  const pane = await openPane(`${origin}/start`)
  // The page's key handler would change the title. That it stays `Start` shows that the Escape
  // which ended the full screen never reached the page.
  const expression = `onkeydown = () => (document.title = 'key'), document.body.requestFullscreen()`
  // `requestFullscreen` needs a user's gesture, which the protocol pretends here.
  await pane.protocol('Runtime.evaluate', { expression, userGesture: true, awaitPromise: true })
  await pane.input({ type: 'rawKeyDown', key: 'Escape', code: 'Escape' })
  await vi.waitFor(async () => expect(await read(pane, 'document.fullscreenElement === null')).toBe(true))
  expect(await title(pane)).toBe('Start')
  pane.close()
})

test('a page may take a pasted text in its own way', async () => {
  const pane = await openPane(`data:text/html,<input id="code" maxlength="1"><input id="rest"><script>
    code.onpaste = (event) => {
      event.preventDefault()
      rest.value = event.clipboardData.getData('text')
    }</script>`)
  await click(pane, 'code')
  await pane.input({ paste: '42' })
  // The handler puts both digits into `rest` and prevents the default. Had the pane inserted the
  // text as well, `code` would hold a character and the sum would be longer.
  expect(await read(pane, 'code.value + rest.value')).toBe('42')
  await click(pane, 'rest')
  await pane.input({ paste: '!' })
  // `rest` has no handler, so here the pane has to insert the text itself: `42` and `!` make three
  // characters.
  expect(await read(pane, 'rest.value.length')).toBe(3)
  pane.close()
})

test('no page shows a file that is not allowed, nor gets the camera', async () => {
  // The file's name must not contain the word that it holds, since the snapshot includes the
  // frame's address and is searched for that word.
  const [secret, page] = [join(homedir(), 'hidden.html'), join(homedir(), 'page.html')]
  writeFileSync(secret, 'secret')
  writeFileSync(page, `<title>Page</title><iframe src="${pathToFileURL(secret).href}"></iframe>`)
  const asked: string[] = []
  const pane = await openPane(pathToFileURL(page).href, (url) => {
    asked.push(url)
    return url.endsWith('page.html')
  })
  expect(await title(pane)).toBe('Page')
  // Once the frame's address has been asked about, the snapshot can tell something; taken earlier,
  // it might lack the file merely because the frame had not begun to load.
  await vi.waitFor(() => expect(asked).toContain(pathToFileURL(secret).href))
  const { data } = await pane.protocol<{ data: string }>('Page.captureSnapshot')
  expect(data).not.toContain('secret')
  await pane.protocol('Page.navigate', { url: `${origin}/start` })
  await vi.waitFor(async () => expect(await title(pane)).toBe('Start'))
  const camera = `navigator.permissions.query({ name: 'camera' }).then(({ state }) => state)`
  expect(await pane.protocol('Runtime.evaluate', { expression: camera, awaitPromise: true })).toMatchObject({
    result: { value: 'denied' },
  })
  pane.close()
})

test('a page saves one file for each thing that the user does, and is asked about for more', async () => {
  const ended = new Map<string, string>()
  const asked: string[] = []
  // `push` returns the new length: the first download asked about gets 1 > 1 and is refused, the
  // second 2 > 1 and is kept. With the one that needs no question, that makes one canceled and two
  // completed.
  const pane = await openPane(`${origin}/files`, undefined, {
    onDownload: ({ name, state }) => state !== 'running' && ended.set(name, state),
    mayDownload: async ({ name }) => asked.push(name) > 1,
  })
  // The first comes with the page that was gone to.
  await vi.waitFor(() => expect([...ended.values()].sort()).toEqual(['canceled', 'completed', 'completed']))
  expect(asked).toHaveLength(2)
  await click(pane, 'save')
  await vi.waitFor(() => expect(ended.get('clicked.txt')).toBe('completed'))
  expect(asked).toHaveLength(2)
  // Two of the page's first three and the clicked one; nothing of the refused download may be
  // left.
  expect(readdirSync(join(homedir(), 'Downloads'))).toHaveLength(3)
  pane.close()
})

test.each([
  ['<input id="field" list="list"><datalist id="list"><option>Bern<option>Rome', 'click', 'Rome'],
  ['<input id="field" type="color">', 'click', '#ffffff'],
  ['<input id="field" type="date" value="2026-02-03">', 'click', '2026-02-28'],
  ['<input id="field" type="date" value="2026-02-03">', 'showPicker', '2026-02-01'],
])('what a field offers is drawn into its page: %s', async (html, way, wanted) => {
  const onClick = way === 'click' ? '' : 'field.showPicker()'
  // The closing tag ends the open list of the first row; in the others it matches nothing and the
  // parser ignores it.
  const pane = await openPane(
    `data:text/html,${encodeURIComponent(`<body onclick="${onClick}">${html}</datalist><p id="other">Other`)}`,
  )
  await click(pane, way === 'click' ? 'field' : 'other')
  // The wanted choice gets an id so that `centre` can find it. If the picker doesn't offer the
  // value, the query gives null and `read` sets nothing.
  await read(
    pane,
    `document.querySelector('pane-picker').shadowRoot.querySelector('[data-value="${wanted}"]').id = 'choice'`,
  )
  const place = await centre(pane, 'choice', `document.querySelector('pane-picker').shadowRoot`)
  await clickAt(pane, place)
  expect(await read(pane, 'field.value')).toBe(wanted)
  expect(await read(pane, `document.querySelector('pane-picker')`)).toBeNull()
  pane.close()
})

test('with the keys one goes through a calendar from the day that the field has', async () => {
  const pane = await openPane('data:text/html,<input id="field" type="date" value="2026-02-11" autofocus>')
  // Space opens the calendar on the 11th, down goes a week on to the 18th, left a day back to the
  // 17th, and Enter takes it. Events made by a script set off no key handling of the browser's
  // own, so the drawn calendar has to do all this.
  for (const key of [' ', 'ArrowDown', 'ArrowLeft', 'Enter'])
    await read(pane, `field.dispatchEvent(new KeyboardEvent('keydown', { key: '${key}', bubbles: true }))`)
  expect(await read(pane, 'field.value')).toBe('2026-02-17')
  pane.close()
})

test('the list of a select is drawn into its page, also where the page gives it another look', async () => {
  const styled =
    '<style>#field { appearance: none }</style><select id="field"><option>One<option>Two</select>'
  // Unescaped, the `#` in the style would begin the address's fragment and cut the page off there.
  const pane = await openPane(`data:text/html,${encodeURIComponent(styled)}`)
  await click(pane, 'field')
  await vi.waitFor(async () =>
    expect(await read(pane, `field.matches(':open') && field.lastChild.checkVisibility()`)).toBe(true),
  )
  // A list in a window of the system's own would have no place in the page to click at.
  await clickAt(pane, await centre(pane, 'field option:last-child'))
  expect(await read(pane, 'field.value')).toBe('Two')
  pane.close()
})

test('the keys go through a select, and on to the next field with what was chosen', async () => {
  const form = `<select id="field" onchange="document.title += this.value"><option>One<option disabled>Two<option>Three</select>
    <input id="next">`
  const pane = await openPane(`data:text/html,${encodeURIComponent(form)}`)
  await read(pane, 'field.focus()')
  for (const [key, windowsVirtualKeyCode] of [
    ['ArrowDown', 40],
    ['ArrowDown', 40],
    ['Tab', 9],
  ] as const)
    await pane.input({ type: 'rawKeyDown', key, code: key, windowsVirtualKeyCode })
  // The title starts out empty, so a single `Three` in it means that `change` fired once. The
  // disabled `Two` was passed over, and Tab moved the focus on without losing the choice.
  expect(await read(pane, '[field.value, document.title, document.activeElement.id].join()')).toBe(
    'Three,Three,next',
  )
  pane.close()
})
