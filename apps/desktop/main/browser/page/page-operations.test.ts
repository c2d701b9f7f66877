/*
 * Runs the operations that an agent has on a page against a real browser and a small server on
 * this computer. One pane, one `PageJournal` and one `ElementRefs` serve all tests, and events of
 * the pane keep both up to date. The tests therefore count on their order: up to the one with the
 * endless script they work on a single form page, whose additions, values and handlers stay for
 * those that follow. Most pages report what was pressed through `document.title`, which the tests
 * read back.
 */
import { writeFileSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { findBrowser } from '../../../shell/find-browser'
import { PaneSet } from '../../../shell/pane-set'
import type { Pane, PaneDownload } from '../../../shell/shell-types'
import { PaneClipboard } from '../pane-clipboard'
import { followPage } from '../follow-page'
import { ElementRefs } from './element-refs'
import { PageJournal } from './journal'
import { createPageOperations } from './page-operations'
import { followForms, wouldSendAgain } from './sent-forms'
import { passOn } from '../user-press'
import type { BrowserInstance } from '../browser-instances'

/**
 * The main page. Its handlers write into the title, so that a test sees which one ran. The block
 * of 3000 px puts "Send" and both frames out of view, which makes clicks scroll first. One frame
 * belongs to the page itself, the other comes from `other`, a different site, with a border that
 * shifts its content by 7 px.
 */
const FORM = (other: string) => `<title>Form</title><body style="margin: 0">
  <h1>Order</h1><p>Two <b>boxes</b></p>
  <label>Name <input id="name"></label>
  <input type="date" aria-label="Day">
  <select aria-label="Colour" onchange="document.title = this.value"><option value="r">Red</option><option value="b">Blue</option></select>
  <input type="file" aria-label="Paper" onchange="document.title = this.files[0].name">
  <input aria-label="Closed" readonly>
  <a href="/file" download>Bill</a>
  <pre>if <span>a</span>:\n  b</pre>
  <div id="tile">Tile</div><script>document.getElementById('tile').onclick = () => (document.title = 'Tile')</script>
  <div contenteditable id="note">Old</div>
  <div style="height: 3000px"></div>
  <button onclick="document.title = 'Sent ' + document.getElementById('name').value">Send</button>
  <iframe srcdoc="<button>Near</button>"></iframe>
  <iframe src="${other}/inner" style="border: 7px solid; width: 300px; height: 100px"></iframe>`

const PDF = '%PDF-1.4 bill'

/**
 * Stands in the frame of the other site, and is also opened as a page of its own. Pressed while
 * the field is empty, the button says "Got ", which is listed as "Got" because names are trimmed.
 */
const INNER = `<input aria-label="Code"><button onclick="this.textContent = 'Got ' + document.querySelector('input').value">Check</button>`

let server: Server
let panes: PaneSet
let pane: Pane
let origin: string
/**
 * Raised by a test to stand for the user stopping the agent. The host hands it out through a
 * function, so that an operation already under way sees the new number.
 */
let agentTurn = 0
const journal = new PageJournal()
const refs = new ElementRefs()
const downloads = new Map<string, PaneDownload>()
/**
 * Opens the pane under test and also the one that the clipboard asks for. Downloads are kept by
 * id, so a later report on one replaces the earlier instead of adding a second entry.
 */
const open = () =>
  panes.open({
    allowFile: () => Promise.resolve(false),
    onPopup: () => {},
    onDownload: (download) => downloads.set(download.id, download),
  })
let page: ReturnType<typeof createPageOperations>

beforeAll(async () => {
  // Answers by exact path. Those handled first are late, cut off or lead elsewhere; the rest come
  // from the table below, and any path missing there gets a 404.
  server = createServer(({ url = '' }, response) => {
    const { port } = server.address() as AddressInfo
    // A whole second without an answer, long enough for a test to look while the request is still
    // open.
    if (url === '/order') return void setTimeout(() => response.end(), 1000)
    // The title arrives at once and the heading 300 ms later. Whoever reads too early finds a page
    // without its text.
    if (url === '/slow') {
      response.writeHead(200, { 'content-type': 'text/html' }).write('<title>Slow</title>')
      return void setTimeout(() => response.end('<h1>Come at last</h1>'), 300)
    }
    // Promises 99 bytes, sends far fewer and drops the connection after 100 ms, as when a line
    // breaks in the middle of a page.
    if (url === '/cut') {
      response.writeHead(200, { 'content-type': 'text/html', 'content-length': 99 }).write('<p>It cost 12.5')
      return void setTimeout(() => response.destroy(), 100)
    }
    // Two kinds of redirect: `/moved` answers 302 for a plain visit, while `/leads-on` answers
    // 303, after which the browser fetches the form with GET even if the request was a POST.
    if (url === '/moved') return void response.writeHead(302, { location: '/inner' }).end()
    if (url === '/leads-on') return void response.writeHead(303, { location: '/form' }).end()
    const body = {
      '/form': FORM(`http://127.0.0.1:${port}`),
      '/inner': INNER,
      '/file': 'a bill',
      '/pdf': PDF,
    }[url]
    const type = { '/file': 'application/x-bill', '/pdf': 'application/pdf' }[url] ?? 'text/html'
    response.writeHead(body ? 200 : 404, { 'content-type': type }).end(body)
  })
  // Port 0 lets the system pick a free one, so the address is known only after this has resolved.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  origin = `http://localhost:${(server.address() as AddressInfo).port}`
  const command = { program: findBrowser(undefined), profile: join(homedir(), 'panes'), flags: [] }
  panes = new PaneSet(() => command, 'http://127.0.0.1:1', join(homedir(), 'Downloads'))
  pane = await open()
  // Connected before the first navigation, so that the requests of the first page are in the
  // journal as well.
  pane.onProtocolEvent((method, params) => journal.onEvent(method, params))
  // Keeps the names of elements in step with the page: a new page drops them all, a new document
  // in a frame drops those of that frame, and a new view marks them as outdated until the agent
  // has looked again.
  followPage(pane, {
    onChange: () => {},
    onNewPage: () => refs.forget(),
    onNewView: () => {
      refs.isOutdated = true
    },
    onNewFrame: (frameId) => refs.forget(frameId),
    onCrash: () => {},
  })
  // Stands in for the application around the operations: addresses and paths pass as they are,
  // nothing has crashed, and there is nobody to wait for.
  const host = {
    pane: Promise.resolve(pane),
    toAddress: (typed: string) => Promise.resolve(typed),
    checkFile: (path: string) => Promise.resolve(path),
    clipboard: new PaneClipboard({ openPane: open }),
    resize: (width: number, height: number) => Promise.resolve({ width, height }),
    downloads: () => [...downloads.values()],
    hasCrashed: () => false,
    untilLetGo: () => Promise.resolve(),
    agentTurn: () => agentTurn,
  }
  page = createPageOperations(host, refs, journal)
  // Leaves the form open for the tests. The first of them expects it there and doesn't navigate
  // itself.
  await page.navigate(`${origin}/form`)
})

afterAll(async () => {
  await panes.close()
  server.close()
})

/**
 * Takes a new look at the page and returns the name of the first element called so. The look
 * counts as the agent's, so a test about something outdated has to fetch its name before it
 * changes the page. Plain texts have no `ref` and are passed over: "Name" is first a text and then
 * the field. As it throws when nothing is found, calling it alone serves as a check that the
 * element is there.
 */
async function refOf(name: string): Promise<string> {
  const { elements } = await page.getAccessibilitySnapshot()
  const found = elements.find((element) => element.name === name && element.ref)
  if (!found) throw new Error(`${name} is not among ${JSON.stringify(elements)}`)
  return found.ref!
}
const title = () => page.evaluate('document.title')

// "Two " and the bold "boxes" make one line, as bold text doesn't break a sentence. The `pre`
// gives two lines, and the second keeps its indentation: one space after "text" comes from the
// template, two from the program.
test('the page reads as it is built, and an element keeps its name', async () => {
  const { elements, title } = await page.getAccessibilitySnapshot()
  expect(title).toBe('Form')
  const lines = elements.map(({ role, name }) => `${role} ${name}`)
  expect(lines.slice(0, 4)).toEqual(['heading Order', 'text Two boxes', 'text Name', 'textbox Name'])
  expect(lines).toEqual(expect.arrayContaining(['text if a:', 'text   b', 'button Check']))
  expect(await refOf('Send')).toBe(await refOf('Send'))
})

// Covers each kind of field once, in the page and in the frame of the other site.
test('fields, lists and buttons work, also far down and in a frame of another site', async () => {
  await page.fillElement(await refOf('Name'), 'Ann')
  // The second text has to replace the first. If it were added, the title below would read "Sent
  // AnnBea".
  await page.fillElement(await refOf('Name'), 'Bea')
  await page.clickElement(await refOf('Send'))
  expect(await title()).toBe('Sent Bea')
  await page.fillElement(await refOf('Code'), '42')
  await page.clickElement(await refOf('Check'))
  // The button has renamed itself, so finding it under the new name proves both the text in the
  // frame and the click.
  await refOf('Got 42')
  await page.fillElement(await refOf('Day'), '2026-12-31')
  expect(await page.evaluate(`document.querySelector('[type=date]').value`)).toBe('2026-12-31')
  // The choice is matched without regard to capitals and comes back as the list shows it. The
  // title gets the option's value, "b".
  expect(await page.selectOption(await refOf('Colour'), 'blue')).toBe('Blue')
  expect(await title()).toBe('b')
  const paper = join(homedir(), 'paper.txt')
  writeFileSync(paper, '')
  await page.uploadFile(await refOf('Paper'), [paper])
  // A folder is refused before it reaches the page: the title still names the earlier file
  // afterwards.
  await expect(page.uploadFile(await refOf('Paper'), [homedir()])).rejects.toThrow('not a regular file')
  expect(await title()).toBe('paper.txt')
  // A hidden file field shares a `span` with "Attach", while "Other" stands outside it. Many pages
  // hide the field in this way and show a button in its place. Only the button right beside the
  // field may take the file, or files would end up in fields that the button has nothing to do
  // with.
  await page.evaluate(`document.body.insertAdjacentHTML('beforeend',
    '<div><span><input type="file" hidden onchange="document.title = \\'hidden\\'"><button>Attach</button></span><button>Other</button></div>')`)
  await expect(page.uploadFile(await refOf('Other'), [paper])).rejects.toThrow('takes no files')
  await page.uploadFile(await refOf('Attach'), [paper])
  expect(await title()).toBe('hidden')
})

// "Tile" is a plain `div` with a click handler set by a script. The note is a `div` that can be
// edited; it has no label, so the test finds it by its value.
test('what is no button or field by its role works as one', async () => {
  await page.clickElement(await refOf('Tile'))
  expect(await title()).toBe('Tile')
  const { elements } = await page.getAccessibilitySnapshot()
  const note = elements.find(({ value }) => value === 'Old')
  await page.fillElement(note!.ref!, 'New')
  expect(await page.evaluate(`document.getElementById('note').textContent`)).toBe('New')
})

test('elements go by what people read there, also beside icons and marked letters', async () => {
  // The button holds a single letter from the range for private use, which says nothing to a
  // reader, so its title "Remove" is taken instead. The field has a hidden label and goes by its
  // placeholder.
  await page.evaluate(`document.body.insertAdjacentHTML('beforeend', '<button title="Remove">\\uf00d</button>' +
    '<label for="who" hidden>Who</label><input id="who" placeholder="User name">')`)
  expect(await refOf('Remove')).not.toBe(await refOf('User name'))
  // Bold parts inside a word or a figure must not bring in spaces: "M" and "eier" give "Meier",
  // and "1.", "2" and "34" give "1.234". A space there would turn one amount into several.
  await page.evaluate(
    `document.body.insertAdjacentHTML('beforeend', '<p tabindex="0">Karl M<b>eier </b>owes 1.<b>2</b>34</p>')`,
  )
  await refOf('Karl Meier owes 1.234')
})

test('the agent is told when what its click has sent is not answered yet', async () => {
  await page.evaluate(
    `document.body.insertAdjacentHTML('afterbegin', '<button>Load</button><button>Order</button>')`,
  )
  // Both new buttons were put at the very start of the page, so they are the first two: 0 sends a
  // GET and 1 a POST to the path that takes a second to answer.
  await page.evaluate(`document.querySelectorAll('button').forEach((button, i) => {
    if (i < 2) button.onclick = () => fetch('/order', { method: ['GET', 'POST'][i] })
  })`)
  const isSending = async () => !!(await page.getAccessibilitySnapshot()).isSending
  await page.clickElement(await refOf('Load'))
  // The GET is still open here as well, but to ask for something changes nothing, so `isSending`
  // leaves it out.
  expect(await isSending()).toBe(false)
  await page.clickElement(await refOf('Order'))
  expect(await isSending()).toBe(true)
  // Waits until no request is running and half a second has passed without a change. By then the
  // POST has its status and no longer counts.
  await page.waitFor({ state: 'network-idle' })
  expect(await isSending()).toBe(false)
})

test('the agent is told when a list draws only the rows in view', async () => {
  // Shows a list 100 px high with `room` px to scroll through and `rows` paragraphs in it. The
  // comma first removes the list of the call before, so that its id stays unique.
  const showList = (rows: number, room: number) =>
    page.evaluate(`document.getElementById('list')?.remove(), document.body.insertAdjacentHTML('beforeend',
      '<div id="list" style="height: 100px; overflow: auto"><div style="height: ${room}px">' + '<p>Row</p>'.repeat(${rows}) + '</div></div>')`)
  const hasMore = async () => !!(await page.getAccessibilitySnapshot()).hasUndrawnRows
  // 100 rows in 3400 px leave 34 px for each, about the height of a paragraph with its margins:
  // the list is full. Scrolling it must not change the answer.
  await showList(100, 3400)
  expect(await hasMore()).toBe(false)
  await page.evaluate(`document.getElementById('list').scrollTop = 1500`)
  expect(await hasMore()).toBe(false)
  // 10 rows in the same room leave most of it blank, as in lists that draw just what is in view
  // and keep the height of the rest.
  await showList(10, 3400)
  expect(await hasMore()).toBe(true)
  await page.evaluate(`document.getElementById('list').remove()`)
})

// Names belong to a document. After a frame has moved on, an old one must fail instead of leading
// to whatever takes its place, while names in the page around it stay valid.
test('no name of an element leads to one of the next page in its frame', async () => {
  const [old, kept] = [await refOf('Code'), await refOf('Name')]
  // Any name below `localhost` leads to this computer, so this is a third site on the same server.
  const next = origin.replace('localhost', 'next.localhost')
  await page.evaluate(`document.querySelector('iframe[src]').contentWindow.location.replace('${next}/inner')`)
  // While the frame loads there is no "Code" and `refOf` throws. Returning `old` then keeps the
  // poll going until the new field has a name of its own.
  await expect.poll(() => refOf('Code').catch(() => old)).not.toBe(old)
  await expect(page.fillElement(old, 'x')).rejects.toThrow('There is no element')
  expect(await refOf('Name')).toBe(kept)
  // The very same element named by another `ElementRefs` is unknown here: names from one set don't
  // happen to fit elements of another.
  expect(() => refs.find(new ElementRefs().name(refs.find(kept)))).toThrow('There is no element')
})

// Filling in an empty text leaves the focus in the field, and the keys that follow rely on that.
test('keys and the clipboard', async () => {
  await page.setClipboard('copied text')
  await page.fillElement(await refOf('Name'), '')
  await page.sendKey('Control+V')
  expect(await page.evaluate(`document.getElementById('name').value`)).toBe('copied text')
  // Selects the pasted text, so that typing replaces it. The copy at the end would otherwise hold
  // both.
  await page.sendKey('Control+A')
  // Collects the keys that were let go, which shows that a short text really comes key by key. The
  // handler stays on the window: until the page is left, later releases add to the title too.
  await page.evaluate(`onkeyup = ({ key }) => (document.title += key)`)
  await page.typeText('other')
  expect(await title()).toContain('other')
  await page.sendKey('Control+A')
  await page.sendKey('Control+C')
  expect(await page.getClipboard()).toBe('other')
})

// Goes through the ways in which something else can lie where an element is: bars, labels,
// overlays, things that open under the pointer, and frames that are zoomed or scaled. Either the
// right element gets the click, or an error names what is in the way and nothing is pressed.
test('a click reaches its element or nothing', async () => {
  // The markup goes over as a JSON string, so its quotes and line breaks need no escaping by hand.
  const add = (html: string) =>
    page.evaluate(`document.body.insertAdjacentHTML('beforeend', ${JSON.stringify(html)})`)
  // Empties the title first. Without that, a click that did nothing could pass with what an
  // earlier one wrote.
  const click = async (name: string) => {
    await page.evaluate(`document.title = ''`)
    await page.clickElement(await refOf(name))
    return title()
  }
  // The block of 900 px leaves room to scroll the button up; the bar covers the lowest 90 px of
  // the window.
  await add(`<my-button><span>Slotted</span></my-button><div style="height: 900px"></div>
    <div id="bar" onclick="document.title = 'bar'" style="position: fixed; inset: auto 0 0; height: 90px">Pay</div>`)
  // Gives the element a button inside its shadow root, with the text shown through a slot. The
  // scroll then puts its top 30 px above the lower edge of the window, behind the bar, so the
  // click has to move it clear.
  await page.evaluate(`{
    const root = document.querySelector('my-button').attachShadow({ mode: 'open' })
    root.innerHTML = '<button><slot></slot></button>'
    root.firstChild.onclick = () => (document.title = 'slotted')
    scrollTo(0, document.querySelector('my-button').offsetTop + 30 - innerHeight)
  }`)
  expect(await click('Slotted')).toBe('slotted')
  // Many pages hide the browser's own circles behind each other, and draw the labels as buttons.
  await add(`<input type="radio" name="size" style="position: absolute" onchange="document.title = 'small'" id="small">
    <input type="radio" name="size" style="position: absolute" onchange="document.title = 'large'" id="large">
    <br><span style="position: absolute; margin-top: -30px; width: 50px; height: 50px">Over</span>
    <label style="margin-left: 60px" for="small">Small</label><label for="large">Large</label><div style="height: 900px"></div>`)
  // The entries of the array are awaited one after the other, so the clicks don't mix.
  expect([await click('Small'), await click('Large')]).toEqual(['small', 'large'])
  // Three controls that take no click themselves: a checkbox stripped of its looks and size, whose
  // label must be pressed; a field under a sheet that belongs to the same box; and one that lets
  // the pointer through to the box behind it.
  await add(`<label><input type="checkbox" style="all: unset; position: absolute" onchange="document.title = 'agreed'">Agree</label>
    <div style="position: relative" onclick="document.title = 'list'"><input role="combobox" aria-label="Fruit" readonly>
    <div style="position: absolute; inset: 0">Apple</div></div>
    <div onclick="document.title = 'zone'"><select hidden></select><input role="combobox" aria-label="Zone" style="pointer-events: none"></div>
    <div style="height: 900px"></div>`)
  expect([await click('Agree'), await click('Fruit'), await click('Zone')]).toEqual([
    'agreed',
    'list',
    'zone',
  ])
  // The field can only be read, as its choice is made in a list. The error tells the agent to
  // click it instead.
  await expect(page.fillElement(await refOf('Fruit'), 'Pear')).rejects.toThrow('Click it')
  // Boxes that change as soon as the pointer is over them. "Help" opens a text over "Next";
  // "Photo" and "Film" reveal a button for deleting; the menu lays "Erase" over "File". "Next"
  // takes its whole fixed box away, so that it covers nothing later.
  await add(`<style>#menu a { position: absolute; inset: 0; display: none } #menu:hover a { display: block }
    #help p { position: absolute; margin: 0; display: none } #help:hover p { display: block }
    #film button { width: 60px; height: 60px; opacity: 0 } #film:hover button { opacity: 1 }</style>
    <div style="position: fixed; top: 0"><div id="help" onclick="document.title = 'help'"><button>Help</button><p>A text<br>over<br>the next</p></div>
    <button onclick="document.title = 'next'; this.parentElement.remove()">Next</button></div>
    <div id="photo" style="width: 90px; height: 90px" onclick="document.title += 'shown'" onmouseenter="this.lastChild.hidden = false">Photo<button hidden style="width: 60px; height: 60px" onclick="document.title += 'deleted'">Delete</button></div>
    <div id="film" style="width: 80px; height: 80px" onclick="document.title += 'played'"><button onclick="document.title += 'deleted'">Remove</button>Film</div>
    <div id="menu" style="position: relative"><button onclick="document.title = 'file'">File</button><a onclick="document.title = 'erased'">Erase</a></div>
    <div style="height: 900px"></div>`)
  // One that only the pointer keeps open is no hindrance.
  expect([await click('Help'), await click('Next')]).toEqual(['help', 'next'])
  // The handlers add to the title, and a press on an inner button also reaches the box around it.
  // A wrong hit would therefore read "deletedshown" or "deletedplayed".
  expect([await click('Photo'), await click('Remove Film')]).toEqual(['shown', 'played'])
  // Two buttons below each other in a frame enlarged by half. If the zoom were left out of the
  // sum, the point for "Second" would lie too high. The quotes are escaped because the document
  // stands in an attribute.
  const inFrame = `<button onclick="top.document.title = 'first'">First</button><br><button onclick="top.document.title = 'second'">Second</button>`
  await add(
    `<div style="zoom: 1.5"><iframe srcdoc="${inFrame.replaceAll('"', '&quot;')}"></iframe></div><div style="height: 900px"></div>`,
  )
  // The new frame takes a moment to load. Until then the error is turned into a text, which the
  // poll sees as not yet the right one.
  await expect.poll(() => click('Second').catch(String)).toBe('second')
  // Moving the pointer there opens "Erase" over the button. The click has to stop between the move
  // and the press; the empty title shows that neither of the two was pressed.
  await expect(click('File')).rejects.toThrow('Nothing was clicked: over the element lies a "Erase".')
  expect(await title()).toBe('')
  // Now the bar fills the window and no scrolling helps. It is found over the page's own button as
  // well as over those in both frames, although a frame doesn't know what lies above it.
  await page.evaluate(`document.getElementById('bar').style.height = '100%'`)
  for (const name of ['Slotted', 'Near', 'Check']) {
    await expect(click(name)).rejects.toThrow('Nothing was clicked: over the element lies div#bar "Pay".')
    expect(await title()).toBe('')
  }
  await page.evaluate(`document.getElementById('bar').remove()`)
  // At half the size, a point inside the frame lies half as far from its corner. "Check" has its
  // first text again because an earlier test loaded a new document into this frame.
  await page.evaluate(`document.querySelector('iframe[src]').style.scale = '0.5'`)
  await page.clickElement(await refOf('Check'))
  await refOf('Got')
})

// Lists often keep their elements and fill them with other content. A name is then still valid for
// the browser, but means another thing to the agent, which judges by the text of the row.
test('an old name presses nothing in a row that shows another thing now', async () => {
  // Builds each row once and from then on changes only its texts, so the buttons stay the same
  // elements. "Drop" writes the text of its row into the title; the figure in "Like" is the length
  // of the name and changes with it.
  await page.evaluate(`{
    document.body.insertAdjacentHTML('beforeend', '<div id="rows"></div>')
    const rows = document.getElementById('rows')
    globalThis.show = (...names) => names.forEach((name, i) => {
      const row = rows.children[i] ?? rows.appendChild(document.createElement('p'))
      row.innerHTML ||= '<span></span> <button onclick="document.title = this.previousElementSibling.textContent">Drop</button><button>Like (1)</button>'
      row.firstChild.textContent = name
      row.lastChild.textContent = 'Like (' + name.length + ')'
    })
    show('Ann 1 h ago', 'Bea 2 h ago', 'Cid 3 h ago')
  }`)
  const { elements } = await page.getAccessibilitySnapshot()
  const [, drop, last] = elements.filter(({ name }) => name === 'Drop').map(({ ref }) => ref!)
  // The second row changes in a figure, the third in its name. The rows can be told apart by
  // words, so "Bea" may be pressed and what was "Cid" may not.
  await page.evaluate(`show('Ann 1 h ago', 'Bea 12 h ago', 'Dan 4 h ago')`)
  await page.clickElement(drop!)
  expect(await title()).toBe('Bea 12 h ago')
  await expect(page.clickElement(last!)).rejects.toThrow('it now says "Dan 4 h ago Drop')
  expect(await title()).toBe('Bea 12 h ago')
  // The error has told the agent what the row says now, so the same click again is meant for
  // "Dan".
  await page.clickElement(last!)
  expect(await title()).toBe('Dan 4 h ago')
  // However often the agent tries it, and whatever else it has looked for since.
  for (const name of ['Eva', 'Fay', 'Gus']) {
    await page.evaluate(`show('Ann 1 h ago', 'Bea 12 h ago', '${name} 4 h ago')`)
    // The callback leaves out every element, so the agent has looked but learned nothing of the
    // row. Such a look must not make the old name good again.
    await page.getAccessibilitySnapshot(() => [])
    await expect(page.clickElement(last!)).rejects.toThrow(`it now says "${name} 4 h ago Drop`)
  }
  // The number that a row goes by is not its thing, and many others change all the time.
  for (const [told, now, isSame] of [
    [['1 Ann', '2 Bea', '3 Cid'], ['1 Ann', '2 Cid', '3 Dan'], false],
    [
      ['1 #8 Paid 5 €', '2 #7 Open 6 €', '3 #6 Paid 7 €'],
      ['1 #9 Paid 5 €', '2 #8 Paid 5 €', '3 #7 Paid 6 €'],
      false,
    ],
    [['Invoice 41', 'Invoice 42', 'Refund 43'], ['Invoice 40', 'Invoice 41', 'Refund 43'], false],
    [['#9 Bill', '#8 Order', '#7 Refund'], ['#10 Bill', '#9 Order', '#8 Order'], false],
    [
      ['ACME 9.10 +2% 70', 'BOLT 8.20 +3% 71', 'CORK 7.30 +4% 72'],
      ['ACME 1.1 -1% 80', 'BOLT 1.2 -2% 81', 'CORK 1.3 -3% 82'],
      true,
    ],
  ] as const) {
    // Without its brackets, the JSON array becomes the list of arguments for `show`.
    await page.evaluate(`show(${JSON.stringify(told).slice(1, -1)})`)
    const { elements } = await page.getAccessibilitySnapshot()
    const { ref } = elements.filter(({ name }) => name === 'Drop')[1]!
    await page.evaluate(`show(${JSON.stringify(now).slice(1, -1)})`)
    // A refusal is expected in most cases. Whether the press took place is read from the title
    // alone.
    await page.clickElement(ref!).catch(() => {})
    expect((await title()) === now[1]).toBe(isSame)
  }
})

// Changes the page in the short time between the first event of a click and the press.
test('a page that changes right before the press gets none on another thing', async () => {
  await page.evaluate(`document.body.insertAdjacentHTML('afterbegin', '<div id="push"></div>' + ['Ann', 'Bea', 'Cid'].map((name) => \`
    <div style="height: 30px"><b>\${name}</b> <button onclick="document.title += this.previousElementSibling.textContent">Pay</button></div>\`).join(''))`)
  const { elements } = await page.getAccessibilitySnapshot()
  const bea = elements.filter(({ name }) => name === 'Pay')[1]!.ref!
  // Taken before the spy is set, so that the replacement can still reach the real input.
  const send = pane.input.bind(pane)
  const clickWhile = async (change: string) => {
    await page.evaluate(`document.title = ''`)
    // The first event goes out, then the page changes, and the later ones run as usual. Restoring
    // the spy also after a failure keeps it out of the next call.
    const input = vi.spyOn(pane, 'input').mockImplementationOnce(async (event) => {
      await send(event)
      await page.evaluate(change)
    })
    await page.clickElement(bea).finally(() => input.mockRestore())
  }
  // Pushes all rows down by 30 px, the height of one. Where "Bea" was lies "Ann" now, so the press
  // must aim anew.
  await clickWhile(`document.getElementById('push').style.height = '30px'`)
  expect(await title()).toBe('Bea')
  // The button stays in its place but now belongs to another name, and no aiming helps: the click
  // has to fail before the press.
  const renamed = clickWhile(`document.querySelectorAll('b')[1].textContent = 'Dan'`)
  await expect(renamed).rejects.toThrow('it now says "Dan Pay"')
  expect(await title()).toBe('')
})

// In a dialog every sign counts at first, numbers included, as 7 and 8 are different orders. Once
// an error has told the agent the new text, numbers may change, so that a countdown doesn't block
// it for good.
test('an answer goes to the question that was asked', async () => {
  await page.evaluate(`document.body.insertAdjacentHTML('afterbegin',
    '<dialog open><p id="asked">Erase order 7?</p><button>Keep</button><button onclick="document.title = asked.textContent">Erase it</button></dialog>')`)
  const erase = await refOf('Erase it')
  await page.evaluate(`asked.textContent = 'Erase order 8?'`)
  await expect(page.clickElement(erase)).rejects.toThrow('it now says "Erase order 8?')
  await page.clickElement(erase)
  expect(await title()).toBe('Erase order 8?')
  // New words have come in, so this is refused even by the looser rule. From 9 to 7 seconds only
  // the number changes, and the click goes through.
  await page.evaluate(`asked.textContent = 'Erase order 8 in 9 s?'`)
  await expect(page.clickElement(erase)).rejects.toThrow('in 9 s?')
  await page.evaluate(`asked.textContent = 'Erase order 8 in 7 s?'`)
  await page.clickElement(erase)
  await page.evaluate(`document.querySelector('dialog').remove()`)
})

test('a lone button goes by the text beside it, but not by clocks', async () => {
  // The box holds two controls and no field that can be seen, few enough for its text to count as
  // the question. The values of the password and the hidden field must not appear in what the
  // agent is told.
  await page.evaluate(`document.body.insertAdjacentHTML('afterbegin',
    '<div id="due"><span>Payment to Ann</span> <i>12:05:10</i> <input type="password" value="secret" hidden><input type="hidden" value="token"><input type="checkbox"><button onclick="document.title = due.textContent">Approve</button></div>')`)
  const approve = await refOf('Approve')
  await page.evaluate(`due.querySelector('i').textContent = '12:06:11'`)
  await page.clickElement(approve)
  expect(await title()).toContain('Ann 12:06:11')
  await page.evaluate(`due.firstChild.textContent = 'Payment to Bea'`)
  // The quoted text is complete, from the name to the button, and so also proves that neither
  // "secret" nor "token" is in it.
  await expect(page.clickElement(approve)).rejects.toThrow('it now says "Payment to Bea 12:06:11 Approve"')
  await page.evaluate(`due.remove()`)
})

// Typing into a row changes what it says. As the agent did that itself, "Save" in the same row
// must still work with the name from before.
test('rows stay the same for the agent that fills them in', async () => {
  await page.evaluate(`document.body.insertAdjacentHTML('beforeend', ['Fig', 'Pear', 'Plum'].map((name) => \`
    <p><input aria-label="Item" value="\${name}"><input aria-label="Price"><button onclick="document.title = 'Saved'">Save</button></p>\`).join(''))`)
  const { elements } = await page.getAccessibilitySnapshot()
  // All names come from the one look at the start. The second of each kind belongs to the row of
  // "Pear".
  const second = (wanted: string) => elements.filter(({ name, ref }) => ref && name === wanted)[1]!.ref!
  await page.fillElement(second('Item'), 'Ripe kiwi')
  await page.clickElement(second('Price'))
  await page.typeText('3')
  await page.clickElement(second('Save'))
  expect(await title()).toBe('Saved')
})

// The choice of a country fills the next list and shows a hint. These changes come from the
// agent's own input, so the names from a single look have to last for the whole form.
test('a form whose parts follow from each other is filled in after one look', async () => {
  await page.evaluate(`document.body.insertAdjacentHTML('beforeend', \`<form id="trip">
    <select aria-label="Country" onchange="region.innerHTML = '<option>Tyrol'; hint.textContent = 'In the Alps'"><option>None<option>Austria</select>
    <select aria-label="Region" id="region"><option>None</select><p id="hint"></p><div contenteditable aria-label="Wishes"></div>
    \${['Breakfast', 'Parking'].map((name) => \`<fieldset><legend>\${name}</legend><label><input type="radio" name="\${name}">Yes</label></fieldset>\`).join('')}
    </form>\`)`)
  const { elements } = await page.getAccessibilitySnapshot()
  // Takes the first match: of the two fields called "Yes", the one under "Breakfast".
  const find = (wanted: string) => elements.find(({ name, ref }) => ref && name === wanted)!.ref!
  // Has to come before the region, whose list offers "Tyrol" only after this choice.
  await page.selectOption(find('Country'), 'Austria')
  await page.selectOption(find('Region'), 'Tyrol')
  await page.fillElement(find('Wishes'), 'A view')
  await page.clickElement(find('Wishes'))
  await page.clickElement(find('Yes'))
  expect(await page.evaluate(`[region.value, trip.Breakfast.checked]`)).toEqual(['Tyrol', true])
  await page.evaluate('trip.remove()')
})

// "Greet" stands in two cards and "Greeted" in a third of the same build. That third one shows
// where a card ends: the box of "Ann" is a row by itself, and neither its neighbours nor the line
// above belong to it.
test('a card goes by itself, not by those beside it or the page above', async () => {
  await page.evaluate(`document.body.insertAdjacentHTML('beforeend', '<main id="people"><p>Loading</p>' + ['Ann', 'Bea', 'Cid'].map((name) =>
    \`<div><b>\${name}</b><button onclick="document.title = 'To \${name}'">\${name === 'Bea' ? 'Greeted' : 'Greet'}</button></div>\`).join('') + '</main>')`)
  const greet = await refOf('Greet')
  // Changes the line above the cards, which must not matter, while the new name inside the card
  // further down must.
  await page.evaluate(`people.firstChild.textContent = 'Three people'`)
  await page.clickElement(greet)
  expect(await title()).toBe('To Ann')
  await page.evaluate(`people.querySelector('b').textContent = 'Dan'`)
  await expect(page.clickElement(greet)).rejects.toThrow('it now says "Dan Greet"')
  await page.evaluate('people.remove()')
})

// Names and buttons are siblings here, with no element around each pair. The cells with buttons
// all say "Admin Expel", so what stands beside them has to tell them apart.
test('the rows of a list that has only cells go by what stands before their buttons', async () => {
  const cells = `<dt class="member"><dd>Admin <button onclick="document.title = 'left'">Expel</button>`
  await page.evaluate(`{
    document.title = ''
    document.body.insertAdjacentHTML('beforeend', ${JSON.stringify(`<dl>${cells.repeat(3)}</dl>`)})
    globalThis.join = (...names) => document.querySelectorAll('.member').forEach((cell, i) => (cell.textContent = names[i]))
    join('Ann', 'Bea', 'Cid')
  }`)
  const { elements } = await page.getAccessibilitySnapshot()
  const bea = elements.filter(({ name }) => name === 'Expel')[1]!.ref!
  // The list has six children, with buttons in 1, 3 and 5 and thus one node between two of them.
  // For the second that gives one neighbour on each side: "Bea Admin Expel Cid" as told, "Ann
  // Admin Expel Bea" now. The expected text below has no closing quote because the next name
  // follows.
  await page.evaluate(`join('Zoe', 'Ann', 'Bea')`)
  await expect(page.clickElement(bea)).rejects.toThrow('it now says "Ann Admin Expel')
  expect(await title()).toBe('')
})

// The cells read "Home Edit" and "Work Edit" in every row, so the search climbs to the whole row,
// which ends with its name. The second button of the same row is no rival there.
test('a row may hold several buttons that are alike, before its name', async () => {
  const row = `<tr><td>Home <button>Edit</button><td>Work <button>Edit</button><td class="who">`
  await page.evaluate(`{
    document.body.insertAdjacentHTML('beforeend', ${JSON.stringify(`<table>${row.repeat(3)}</table>`)})
    globalThis.call = (...names) => document.querySelectorAll('.who').forEach((cell, i) => (cell.textContent = names[i]))
    call('Ann', 'Bea', 'Cid')
  }`)
  const { elements } = await page.getAccessibilitySnapshot()
  // Two per row: the fourth is "Work" in the row of "Bea", which says "Cid" after the change.
  const work = elements.filter(({ name, ref }) => ref && name === 'Edit')[3]!.ref!
  await page.evaluate(`call('Bea', 'Cid', 'Dan')`)
  await expect(page.clickElement(work)).rejects.toThrow('it now says "Home Edit Work Edit Cid"')
})

// Scrolling to an element can itself change the page, so place and text have to be checked again
// after it.
test('a click reaches what the page moves or changes once it is scrolled there', async () => {
  // `late` grows to 30 px once it comes into view and pushes "Pay" and "Cancel" down. The list
  // shows every row one fruit further as soon as it is scrolled. The last buttons are switched
  // off, 4000 px wide, or turned upside down.
  await page.evaluate(`{
    document.body.insertAdjacentHTML('beforeend', \`<div style="height: 2000px"></div><div id="late"></div>
      <button style="display: block" onclick="document.title = 'Pay'">Pay</button>
      <button style="display: block" onclick="document.title = 'Cancel'">Cancel</button><div style="height: 900px"></div>
      <div id="list" style="height: 90px; overflow: auto">\${'<p>Item <b></b> <button>Buy</button></p>'.repeat(9)}</div>
      <button disabled>Off</button><button style="width: 4000px" onclick="document.title = 'Wide'">Wide</button><button style="rotate: 180deg" onclick="document.title = 'Up'">Up</button>\`)
    new IntersectionObserver(([{ isIntersecting }]) => {
      if (isIntersecting) late.style.height = '30px'
    }).observe(late)
    const fruits = ['fig', 'pear', 'plum', 'kiwi', 'lime', 'date', 'nut', 'pea', 'yam', 'oat']
    const show = () => list.querySelectorAll('b').forEach((name, i) => {
      name.textContent = fruits[i + (list.scrollTop > 0)]
      name.nextElementSibling.onclick = () => (document.title = name.textContent)
    })
    list.onscroll = show
    show()
  }`)
  await page.clickElement(await refOf('Cancel'))
  expect(await title()).toBe('Cancel')
  const { elements } = await page.getAccessibilitySnapshot()
  const buy = elements.filter(({ name }) => name === 'Buy')[8]!.ref!
  // The ninth row said "yam" when the agent looked. Scrolling down to it makes that "oat", the
  // tenth fruit.
  await expect(page.clickElement(buy)).rejects.toThrow('it now says "Item oat Buy"')
  await expect(page.clickElement(await refOf('Off'))).rejects.toThrow('switched off')
  expect(await title()).toBe('Cancel')
  // A middle that may lie beyond the edge of the window, and corners in reverse order: both must
  // still give a point on the button.
  for (const name of ['Up', 'Wide']) {
    await page.clickElement(await refOf(name))
    expect(await title()).toBe(name)
  }
})

test('a text replaces all of a code editor, not only what its hidden text area holds', async () => {
  await page.evaluate(
    `document.body.insertAdjacentHTML('afterbegin', '<textarea aria-label="Code"></textarea><pre id="code">DELETE</pre>')`,
  )
  // Mimics an editor that draws its program in one element and takes keys in another. Input is
  // added before the old program unless the last key was Control+A. Selecting just the text of the
  // area, which is empty, would leave "SELECT 1DELETE".
  await page.evaluate(`{
    const [area, code] = document.querySelectorAll('[aria-label=Code], #code')
    let isAll = false
    area.onkeydown = ({ ctrlKey, key }) => (isAll = ctrlKey && key.toLowerCase() === 'a')
    area.oninput = () => (code.textContent = area.value + (isAll ? '' : code.textContent))
  }`)
  const { elements } = await page.getAccessibilitySnapshot()
  // The new area stands at the start of the page, so it is found before the field called "Code" in
  // the frame.
  await page.fillElement(elements.find(({ name }) => name === 'Code')!.ref!, 'SELECT 1')
  expect(await page.evaluate(`document.getElementById('code').textContent`)).toBe('SELECT 1')
})

test('the agent learns what a field makes of its text once the focus leaves it', async () => {
  await page.evaluate(
    `document.body.insertAdjacentHTML('afterbegin', '<input aria-label="Due"><input aria-label="Plain">')`,
  )
  // Rewrites the value on `change`, which the browser sends when the focus leaves the field and
  // not while it is being filled in.
  await page.evaluate(
    `document.querySelector('[aria-label=Due]').onchange = (event) => (event.target.value = '01/14/2027')`,
  )
  const [due, plain] = [await refOf('Due'), await refOf('Plain')]
  await page.fillElement(due, '15.02.2027')
  // The page's own messages are in the same journal, so the news about fields is picked out by its
  // level.
  const readNews = async () => (await page.getConsoleLogs()).filter(({ level }) => level === 'field')
  // The focus is still in the field, so there is nothing to tell yet.
  expect(await readNews()).toEqual([])
  await page.fillElement(plain, 'x')
  // The agent's own second text in "Plain" is no news. Just the value that the page has changed is
  // told, and just once.
  await page.fillElement(plain, 'y')
  await page.clickElement(await refOf('Send'))
  expect(await readNews()).toEqual([
    { level: 'field', text: `${due} holds "01/14/2027" now, no longer "15.02.2027".` },
  ])
})

test('a text comes into its own field or none', async () => {
  // A disabled `fieldset` switches off what is in it, though the fields don't say so themselves.
  // "Sends on" hands the focus to "Name" at once. In "Month", the text of the first option is the
  // value of the second.
  await page.evaluate(`document.body.insertAdjacentHTML('beforeend', \`
    <fieldset disabled><input aria-label="Off"><select aria-label="Off list"><option>A</select></fieldset>
    <input aria-label="Sends on" onfocus="document.getElementById('name').focus()">
    <input type="number" aria-label="Count"><select aria-label="Month"><option value="2">3<option value="3">4</select>\`)`)
  await page.fillElement(await refOf('Name'), 'Ann')
  await expect(page.fillElement(await refOf('Off'), 'x')).rejects.toThrow('takes no input')
  // The focus has gone to "Name", and typing on would overwrite "Ann" there.
  await expect(page.fillElement(await refOf('Sends on'), 'x')).rejects.toThrow('Nothing was typed')
  await expect(page.selectOption(await refOf('Off list'), 'A')).rejects.toThrow('takes no choice')
  expect(await page.evaluate(`document.getElementById('name').value`)).toBe('Ann')
  // The browser takes dates only as year, month and day. The value that an earlier test filled in
  // must survive the refusal.
  await expect(page.fillElement(await refOf('Day'), '31.12.2026')).rejects.toThrow('does not take this value')
  expect(await page.evaluate(`document.querySelector('[type=date]').value`)).toBe('2026-12-31')
  // The browser drops letters in a field for numbers. The result is what the field holds
  // afterwards, so the agent sees that nothing was taken.
  expect(await page.fillElement(await refOf('Count'), 'many')).toBe('')
  // What people read comes first: "3" is the first option by its text and the second by its value.
  // Going by the value would return "4".
  expect(await page.selectOption(await refOf('Month'), '3')).toBe('3')
  await page.evaluate(
    `document.body.insertAdjacentHTML('beforeend', '<input role="spinbutton" aria-label="Seats">')`,
  )
  const readSeats = async () =>
    (await page.getAccessibilitySnapshot()).elements.find(
      ({ role, name }) => role === 'spinbutton' && name === 'Seats',
    )?.value
  // For such a field the browser reports 0 even while it is empty, so the value has to come from
  // its text.
  expect(await readSeats()).toBeUndefined()
  await page.fillElement(await refOf('Seats'), '3')
  expect(await readSeats()).toBe('3')
})

test('a page that changes right before the input gets none in another field', async () => {
  // Two rows with a field of the same name, another field before them, and an element with a
  // closed shadow root, whose field the scripts of the page can't reach from outside.
  await page.evaluate(`{
    document.body.insertAdjacentHTML('afterbegin', '<input id="next">' + ['Ann', 'Bea'].map((name) => \`
      <p><b>\${name}</b> <input aria-label="Sum"></p>\`).join(''))
    customElements.define('my-field', class extends HTMLElement {
      connectedCallback() {
        const root = this.attachShadow({ mode: 'closed' })
        root.innerHTML = '<input aria-label="Inner" oninput="document.title = this.value">'
      }
    })
    document.body.append(document.createElement('my-field'))
  }`)
  await page.fillElement(await refOf('Inner'), 'inside')
  expect(await title()).toBe('inside')
  const send = pane.input.bind(pane)
  const fillWhile = async (change: string) => {
    const ref = await refOf('Sum')
    // The other way round than for clicks: the page changes first, and then the first event is
    // sent.
    const input = vi.spyOn(pane, 'input').mockImplementationOnce(async (event) => {
      await page.evaluate(change)
      await send(event)
    })
    await page.fillElement(ref, '5').finally(() => input.mockRestore())
  }
  const read = () =>
    page.evaluate(
      `[...document.querySelectorAll('#next, #next ~ p input')].map((field) => field.value).slice(0, 3)`,
    )
  // The page takes the focus away just before the text comes. It must still land in the field of
  // "Ann" and not in `#next`.
  await fillWhile(`document.getElementById('next').focus()`)
  expect(await read()).toEqual(['', '5', ''])
  await page.fillElement(await refOf('Sum'), '')
  // The row has another name by the time of the input, so the text must not stay in any of the
  // three fields.
  await expect(fillWhile(`document.querySelector('#next + p b').textContent = 'Dan'`)).rejects.toThrow(
    'it now says "Dan Sum',
  )
  expect(await read()).toEqual(['', '', ''])
})

test('pictures, the journal and downloads', async () => {
  const { data, labels } = await page.screenshot({ annotated: true })
  // The two bytes with which every JPEG begins.
  expect(Buffer.from(data, 'base64').subarray(0, 2).toString('hex')).toBe('ffd8')
  expect(labels?.map(({ role }) => role)).toContain('textbox')
  await page.evaluate('scrollTo(0, 0)')
  const heading = await page.screenshotRegion({ ref: await refOf('Order') })
  expect(heading.data.length).toBeLessThan(data.length)
  await page.evaluate('scrollTo(0, document.body.scrollHeight)')
  // Scrolled to the other end, the same element must give the same picture, so the region follows
  // the element and not the window.
  expect(await page.screenshotRegion({ ref: await refOf('Order') })).toEqual(heading)
  // 40,000 characters, of which the journal keeps 20,000: "data" 5000 times, as expected below.
  await page.evaluate(`console.log('data'.repeat(10_000))`)
  // The empty `then` makes the result undefined, as a response can't be handed back as a plain
  // value.
  await page.evaluate(`console.warn('careful', 1), fetch('/missing').then(() => {})`)
  expect(await page.evaluate(`fetch('/inner').then(({ status }) => [status])`)).toEqual([200])
  await expect(page.evaluate(`Promise.reject(new Error('refused'))`)).rejects.toThrow('refused')
  // Gives the request for `/missing` time to get its status before the log is read.
  await page.waitFor({ state: 'network-idle' })
  expect(await page.getConsoleLogs()).toContainEqual({ level: 'warning', text: 'careful 1' })
  expect((await page.getConsoleLogs()).map(({ text }) => text)).toContain('data'.repeat(5000))
  expect(await page.getNetworkLogs()).toContainEqual(
    expect.objectContaining({ url: `${origin}/missing`, status: 404 }),
  )
  await page.clickElement(await refOf('Bill'))
  await expect.poll(() => downloads.size).toBe(1)
  expect(await page.getDownloads({ wait: true })).toMatchObject([
    { name: 'file', state: 'completed', path: join(homedir(), 'Downloads/file') },
  ])
  await page.evaluate(
    `document.querySelector('h1').insertAdjacentHTML('afterend', '<button id="export">Export</button>')`,
  )
  // The file comes out of a request that takes 300 ms, so no download has begun when the click is
  // over. Waiting for downloads has to cover this time too.
  await page.evaluate(`document.getElementById('export').onclick = async () => {
    const blob = await (await fetch('/slow')).blob()
    Object.assign(document.createElement('a'), { href: URL.createObjectURL(blob), download: 'file' }).click()
  }`)
  await page.clickElement(await refOf('Export'))
  // The first file was told before and is marked as known. The second is listed under a name of
  // its own.
  expect(await page.getDownloads({ wait: true })).toMatchObject([
    { name: 'file', isKnown: true },
    { name: 'file.html', state: 'completed' },
  ])
})

// Each piece of work is a function, because this table is built before `beforeAll` has opened a
// pane. Going back fails as the form is the first page: the empty one before it is not counted.
// Port 1 is one that the browser itself refuses to visit.
test.each<[string, () => Promise<unknown>]>([
  ['There is no element @e999', () => page.clickElement('@e999')],
  ['It offers "Red", "Blue"', async () => page.selectOption(await refOf('Colour'), 'green')],
  ['takes no input', async () => page.fillElement(await refOf('Closed'), 'x')],
  ['lies outside the page', () => page.clickAtCoordinates(5000, 5)],
  ['There is no page to go back to', () => page.goBack()],
  ['failed: net::ERR_UNSAFE_PORT', () => page.navigate('http://localhost:1/')],
])('an error says what is wrong: %s', async (reason, work) => {
  await expect(work()).rejects.toThrow(reason)
})

test('a script that never ends keeps nobody in its page', async () => {
  // Opens the form anew, and all that the tests before have added or changed in the page is gone.
  await page.navigate(`${origin}/form`)
  // Not awaited, since it doesn't end. The navigation has to notice that the page no longer
  // answers and stop the script first.
  void pane.protocol('Runtime.evaluate', { expression: 'for (;;);' }).catch(() => {})
  expect(await page.navigate(`${origin}/form`)).toMatchObject({ title: 'Form' })
})

test('a page that crashes is told at once', async () => {
  await page.navigate(`${origin}/form`)
  // This promise has no end of its own: only the crash can settle it, and without that the agent
  // would wait for nothing.
  const reading = page.evaluate('new Promise(() => {})')
  // Not awaited either, as a crashed page may not answer. The navigation after it shows that the
  // pane can be used again.
  pane.protocol('Page.crash').catch(() => {})
  await expect(reading).rejects.toThrow('has crashed')
  expect(await page.navigate(`${origin}/form`)).toMatchObject({ title: 'Form' })
})

test('what is read right after a click is the page that it leads to', async () => {
  // The link leads on at once, the button a moment after its handler has returned. In both cases
  // the look must wait for the heading, which the server sends 300 ms after the title.
  const way = `<a href="${origin}/slow">Slow</a><button onclick="setTimeout(() => (location = '${origin}/slow'))">Later</button>`
  for (const name of ['Slow', 'Later']) {
    await page.navigate(`data:text/html,${encodeURIComponent(way)}`)
    await page.clickElement(await refOf(name))
    expect((await page.getAccessibilitySnapshot()).elements).toMatchObject([{ name: 'Come at last' }])
  }
})

// A click that led away must leave nothing behind that blocks the page once it is shown again.
test('a page takes other clicks once somebody comes back to it', async () => {
  await page.navigate(`${origin}/inner`)
  await page.evaluate(`document.body.insertAdjacentHTML('beforeend', '<a href="/form">On</a>')`)
  await page.clickElement(await refOf('On'))
  await page.goBack()
  await page.clickElement(await refOf('Check'))
  await refOf('Got')
})

test('the user’s click waits for a page that is busy with the agent’s, and reaches no other page', async () => {
  // Keeps the page busy for half a second, so that it can't handle any other input meanwhile.
  const busy = `for (const end = Date.now() + 500; Date.now() < end; );`
  const body = `<body style="margin: 0"><p onclick="document.title += 'Mine'">Mine</p><button onclick="${busy}">Slow</button>`
  await page.navigate(`data:text/html,${encodeURIComponent(body)}`)
  // Counts the events and still passes them on to the browser.
  const input = vi.spyOn(pane, 'input')
  const slow = page.clickElement(await refOf('Slow'))
  // The agent's click has been sent in full and the page is at work on it. The user's click begins
  // in this gap.
  await vi.waitFor(() =>
    expect(input).toHaveBeenCalledWith(expect.objectContaining({ type: 'mouseReleased' })),
  )
  const user = { pane: Promise.resolve(pane) } as BrowserInstance
  const left = { x: 5, y: 8, button: 'left', clickCount: 1 } as const
  const types = ['mousePressed', 'mouseReleased'] as const
  // Both are handed over without waiting in between, and must still arrive in this order to make a
  // click.
  await Promise.all(types.map((type) => passOn(user, { type, ...left })))
  await slow
  expect(await title()).toBe('Mine')
  // Brings the count to 3 + 2 + 3 = 8.
  const slowAgain = page.clickElement(await refOf('Slow')).catch(() => {})
  // Three for a click of the agent's, two for the user's.
  await vi.waitFor(() => expect(input).toHaveBeenCalledTimes(8))
  // The page is left while this press still waits. It was meant for what the user saw, so it is
  // dropped and the count stays at 8.
  const late = passOn(user, { type: 'mousePressed', ...left })
  await page.navigate(`${origin}/form`)
  await Promise.all([late, slowAgain])
  expect(input).toHaveBeenCalledTimes(8)
})

test('a click that waits for a slow page does not follow once the agent is stopped', async () => {
  await page.navigate(`${origin}/form`)
  const send = await refOf('Send')
  // The page is on its way to a slow one, so the click has to wait. Raising the turn meanwhile
  // must end it, though by then the agent may be at work again.
  await page.evaluate(`location = '${origin}/slow'`)
  const click = page.clickElement(send)
  // It may be at work again at once, with what the user has said instead.
  agentTurn++
  await expect(click).rejects.toThrow('stopped')
})

// With coordinates, the agent goes by the last picture. What lay there at that time is compared
// with what lies there now.
test('a place in a picture is not acted on once another thing lies there, unless the agent means that', async () => {
  const row = (name: string) =>
    `<li id="${name}">${name} <button onclick="document.title += '${name}'">Open</button></li>`
  const canvas = `<canvas onmousedown="document.title += 'Map'"></canvas>`
  // The title begins with "-" and each handler adds to it, so it records all presses in their
  // order.
  const body = `<title>-</title>${canvas}<ul>${['Ann', 'Bea', 'Cid'].map(row).join('')}</ul>`
  await page.navigate(`data:text/html,${encodeURIComponent(body)}`)
  const find = (selector: string) =>
    page.evaluate(
      `(({ x, y, width, height }) => [x + width / 2, y + height / 2])(document.querySelector('${selector}').getBoundingClientRect())`,
    ) as Promise<[number, number]>
  await page.screenshot()
  const [ann, bea, map] = [await find('#Ann button'), await find('#Bea button'), await find('canvas')]
  // Repainting a canvas changes the picture but not what lies at that place, so the click is still
  // good.
  await page.evaluate(`document.querySelector('canvas').getContext('2d').fillRect(0, 0, 200, 200)`)
  await page.clickAtCoordinates(...map)
  await page.clickAtCoordinates(...bea)
  expect(await title()).toBe('-MapBea')
  // Lists show new rows in other places, or in the elements that they have.
  await page.evaluate(`document.querySelector('ul').prepend(document.querySelector('#Cid'))`)
  await expect(page.clickAtCoordinates(...ann)).rejects.toThrow('another thing is now at')
  await page.screenshot()
  // Here the element stays and its text changes. The drag ends at the second row, once the place
  // of "Bea" and now that of "Dan", so the end of a drag is checked as well as its start.
  await page.evaluate(`document.querySelector('#Ann').firstChild.data = 'Dan '`)
  await expect(page.drag(...ann, ...bea)).rejects.toThrow('"Dan Open" is now at')
  expect(await title()).toBe('-MapBea')
  // The error has said what lies there, so the same place again is meant. The row shows "Dan", but
  // its handler still writes "Ann".
  await page.clickAtCoordinates(...bea)
  expect(await title()).toBe('-MapBeaAnn')
})

// Some pages swap their content without loading a new one, and only the address tells. The same
// button may then act on another customer.
test('nothing is done in a page that shows another customer by now until the agent has looked', async () => {
  await page.navigate(`${origin}/inner`)
  const check = await refOf('Check')
  // Changes just the query, which is no other page yet.
  await page.evaluate(`history.pushState({}, '', '?sorted=1')`)
  // As pages do that write into their address what is typed, or where they are.
  await page.evaluate(`history.replaceState({}, '', '/found/lamp')`)
  await page.clickElement(check)
  // A new entry in the history with another path: clicks and keys are both refused until the agent
  // has looked.
  await page.evaluate(`history.pushState({}, '', '/customers/2')`)
  await expect(page.clickElement(check)).rejects.toThrow('Nothing was done')
  await expect(page.sendKey('Enter')).rejects.toThrow('Nothing was done')
  // A picture counts as a look, so the key pressed after it is let through.
  await page.screenshot()
  await page.sendKey('Enter')
  await refOf('Got')
  await page.evaluate(`history.pushState({}, '', '/customers/3')`)
  // A look that passes on no element doesn't count, and the click is still refused.
  await page.getAccessibilitySnapshot(() => [])
  await expect(page.clickElement(check)).rejects.toThrow('Nothing was done')
})

// The agent could take "12.5" for the whole price, so it must learn that the rest is missing.
test('a page whose line is cut is no whole one', async () => {
  await page.evaluate(`location = '/cut'`)
  expect(await page.getAccessibilitySnapshot()).toMatchObject({
    elements: [{ name: 'It cost 12.5' }],
    isPart: true,
  })
  await page.navigate(`${origin}/moved`)
  // A redirect is no cut: the page that it leads to came in full. Its first step still stands in
  // the journal with its own status, though both steps share one id.
  expect(await page.getAccessibilitySnapshot()).not.toHaveProperty('isPart')
  expect(await page.getNetworkLogs()).toContainEqual(
    expect.objectContaining({ url: `${origin}/moved`, status: 302 }),
  )
})

test('what a reload would send again is known, also after a way back', async () => {
  // Joined to the pane here, before the first form is sent, as it has to see each one go.
  followForms(pane)
  // Both forms are sent with POST and end at a page titled "Form". After the 303 that page was
  // fetched with GET, so a reload repeats nothing; the other is itself the answer to the POST.
  for (const [path, sendsAgain] of [
    ['/leads-on', false],
    ['/form', true],
  ]) {
    await page.navigate(`${origin}/inner`)
    await page.evaluate(
      `document.body.innerHTML = '<form method="post" action="${String(path)}"><button>Book</button></form>'`,
    )
    await page.clickElement(await refOf('Book'))
    await vi.waitFor(async () => expect(await title()).toBe('Form'))
    expect(await wouldSendAgain(pane)).toBe(sendsAgain)
  }
  // Leads back to `/inner`, which was merely visited, and then forward to the answer of the second
  // form, whose reload would send it again.
  await page.goBack()
  expect(await wouldSendAgain(pane)).toBe(false)
  await page.goForward()
  expect(await wouldSendAgain(pane)).toBe(true)
})

// The browser shows a PDF in a viewer that has no readable elements of the page, so the look
// returns the file itself, as base64.
test('a PDF comes as a file, also one that a page has made', async () => {
  const file = { mimeType: 'application/pdf', data: Buffer.from(PDF).toString('base64') }
  await page.navigate(`${origin}/pdf`)
  expect(await page.getAccessibilitySnapshot()).toMatchObject({ file })
  await page.navigate(`${origin}/form`)
  // This one exists only in the browser under a `blob:` address, so it can't be fetched from the
  // server again. The poll bridges the time until the page has moved there.
  await page.evaluate(`location = URL.createObjectURL(new Blob(['${PDF}'], { type: 'application/pdf' }))`)
  await expect.poll(() => page.getAccessibilitySnapshot()).toMatchObject({ file })
})
