/*
 * Drives the chat page in a real browser against a running server whose model gives scripted
 * answers. The tests share one page, one server and one model and run in order: later ones build
 * on the chats, panels and drafts that earlier ones leave. They act through the page and check
 * what it shows, what reached the model, and what the server says of its sessions. Replies are set
 * on the model before a message is sent, as one-time answers or as a fallback.
 */
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import { invoke } from '@lumet/shared/protocol/contract'
import { SESSIONS } from '@lumet/shared/protocol/contracts/sessions'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Locator, Page } from 'playwright-core'
import { beforeAll, expect, test, vi } from 'vitest'
import { openAppPage } from '../../../../tests/browser/app-page'
import type { ModelEndpoint } from '../../../../tests/model-endpoint/model-endpoint'
import { createWorkspace, startServerWithEngine } from '../../../../tests/running-server'

/**
 * A second connection beside that of the page. It asks the server directly, so a test can tell
 * what is stored from what is shown.
 */
let client: ReturnType<typeof createNodeRpcClient>
let model: ModelEndpoint
let page: Page
/**
 * The last text field on the page, looked up anew at each use. With several panels open, that is
 * the one in the last of them.
 */
let field: Locator
/**
 * What is passed in runs after the old server has ended and before the new one starts, so it sees
 * a page without a server.
 */
let restartServer: (whileAway?: () => Promise<void>) => Promise<void>

// Two models are set up because a later test switches from one to the other.
beforeAll(async () => {
  const { server, end, restart, ...running } = await startServerWithEngine({
    models: ['first-model', 'second-model'],
  })
  model = running.model
  const workspaceId = await createWorkspace(server, 'Sales')
  client = createNodeRpcClient(server.url, { token: server.token, workspaceId })
  ;({ page } = await openAppPage({ server, workspaceId }))
  field = page.getByRole('textbox').last()
  // The server that runs at present. Each restart replaces it, so the next one ends the right
  // process.
  let current = server
  restartServer = async (whileAway) => {
    await current.end('SIGTERM')
    await whileAway?.()
    // Port and token stay the same, because the open page and the client still hold the old
    // address and would not find the server otherwise.
    current = await restart({ LUMET_RPC_PORT: new URL(server.url).port, LUMET_SERVER_TOKEN: server.token })
  }
  // Vitest runs the function that beforeAll returns once the tests are over. The client goes
  // first, so it doesn't try to reach a server that has ended.
  return async () => {
    client.destroy()
    await end()
  }
})

/** The answer is written, and the chat has glided to its end: a text that moves can't be marked. */
async function untilAtRest(): Promise<void> {
  // A status role in the panel stands for work still going on, so the answer is finished once
  // there is none.
  await vi.waitFor(async () => expect(await page.locator('[data-panel]').getByRole('status').count()).toBe(0))
  // How far the chat is from its end: a height of 1000 in a view of 600, scrolled to 400, gives 0.
  const readWay = () =>
    page
      .locator('[data-transcript]')
      .evaluate((chat) => chat.scrollHeight - chat.clientHeight - chat.scrollTop)
  // Less than 1 and not exactly 0, since scroll positions can be fractions of a pixel.
  await expect.poll(readWay).toBeLessThan(1)
}

// Follows one chat from its first message through the change of its id, a second message, a way
// out and back, and a reload. The tests after it use this chat.
test('a first message makes a session, and what is typed meanwhile stands in its composer', async () => {
  // Requests with tools come from the chat itself; those without ask for a title. The delays leave
  // time to type on while the answer is being written.
  model.fallback = ({ tools }) =>
    tools ? { text: ['It is ', 'all ', 'there.'], delay: 300, pieceDelay: 100 } : { text: 'A title' }
  await field.click()
  // The engine is asked what it can do before there is any chat.
  await page.keyboard.type('/compact')
  await page.locator('[data-inline-menu]').getByRole('option', { name: '/compact' }).waitFor()
  await field.clear()
  // Replaces the browser's way of announcing text to screen readers with a list. It has to be in
  // place before the message is sent, or the announcement would be missed.
  await page.evaluate(() => {
    const spoken: string[] = []
    Object.assign(window, { spoken })
    Object.assign(document, { ariaNotify: (text: string) => spoken.push(text) })
  })
  await page.keyboard.type('Is it there?')
  await page.keyboard.press('Enter')
  // There is no click before it: the focus has to stay in the composer while the new session
  // replaces the draft.
  await page.keyboard.type('And next')
  await page.getByText('It is all there.').waitFor()
  expect(await page.evaluate(() => document.activeElement!.textContent)).toBe('And next')
  await vi.waitFor(async () => expect(await page.locator('[data-panel]').getByRole('status').count()).toBe(0))
  // The answer came in three pieces but is announced once, as a whole.
  await expect.poll(() => page.evaluate('window.spoken')).toEqual(['It is all there.'])

  // With the next list the session takes the engine's id.
  const before = page.url()
  // Each try asks for the list again, because the request is what brings the new id, and then
  // looks whether the address has followed.
  await vi.waitFor(async () => {
    await invoke(client, SESSIONS.getSessions)
    expect(page.url()).not.toBe(before)
  })
  // Typed without a click as well, so it shows that neither the focus nor the draft was lost when
  // the id changed.
  await page.keyboard.type('?')
  expect(await field.textContent()).toBe('And next?')
  // Still one entry: the change of the id must not announce the answer again.
  expect(await page.evaluate('window.spoken')).toHaveLength(1)

  await page.keyboard.press('Enter')
  await page.locator('[data-turn^=user]', { hasText: 'And next' }).waitFor()
  await page.getByRole('button', { name: 'New chat' }).first().click()
  await page.getByText('What can I do for you?').waitFor()
  // The draft belongs to its chat, and a new chat begins with an empty composer.
  expect((await field.textContent())!.trim()).toBe('')
  await page.goBack()
  await page.reload()
  await page.locator('[data-turn^=user]', { hasText: 'And next' }).waitFor()
  // Two questions and two answers. More would mean that the reload shows a turn twice.
  await expect.poll(() => page.locator('[data-turn]').count()).toBe(4)

  // The page may have been away when the session took its id.
  const readRoute = () => new URL(page.url()).searchParams.get('route')
  // The address with the old id is opened once more and has to lead to the same route as the new
  // one.
  const route = readRoute()
  await page.goto(before)
  await expect.poll(readRoute).toBe(route)
})

// The route of the earlier chat is kept, so that the page can be sent back there while a new
// session is being made.
test('whoever has gone on to another chat is not taken away by the new one', async () => {
  const route = new URL(page.url()).searchParams.get('route')
  await page.getByRole('button', { name: 'New chat' }).first().click()
  await page.getByText('What can I do for you?').waitFor()
  await field.click()
  await page.keyboard.type('A new one')
  // Both before the server has made the session.
  await page.evaluate((route) => {
    // Click and navigation happen in one go inside the page, which leaves no room for the server's
    // reply between them.
    document.querySelector<HTMLElement>('[aria-label="Send message"]')!.click()
    dispatchEvent(new CustomEvent('lumet-agent-navigate', { detail: { route } }))
  }, route)
  // The model has got the message, so the new session exists by now. Before that, an unchanged
  // route would prove nothing.
  await expect.poll(() => JSON.stringify(model.requests.at(-1)!.messages)).toContain('A new one')
  await page.locator('[data-turn^=user]', { hasText: 'And next' }).waitFor()
  expect(new URL(page.url()).searchParams.get('route')).toBe(route)
})

// Takes a note from the marked text to the message that carries it, then checks that it isn't sent
// again, survives a reload, and returns to the draft when its message is edited.
test('a note on an answer goes along with the next message, once', async () => {
  await untilAtRest()
  const answer = page.locator('[data-search-root]').last()
  // Three clicks mark the whole paragraph, which brings up the button for a note.
  await answer.locator('p').first().click({ clickCount: 3 })
  await page.getByRole('button', { name: 'Follow up' }).click()
  await page.keyboard.type('Where exactly?')
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  const chip = page.getByRole('listitem').filter({ hasText: 'Where exactly?' })
  await chip.waitFor()

  // Sends a text and gives back, as JSON, the last message of the chat request it led to. A title
  // request may come later, so the one with tools is looked for.
  const send = async (text: string) => {
    await field.click()
    await page.keyboard.type(text)
    await page.keyboard.press('Enter')
    await vi.waitFor(() => expect(JSON.stringify(model.requests.at(-1)!.messages.at(-1))).toContain(text))
    // The next step may mark text in the answer, so the chat has to be still first.
    await untilAtRest()
    return JSON.stringify(model.requests.findLast(({ tools }) => tools)!.messages.at(-1))
  }
  // The text is JSON, so a line break appears in it as a backslash and an n, which is why the
  // backslashes are doubled here.
  expect(await send('Tell me.')).toContain('**Follow-ups**\\n\\n> [#1] It is all there.\\n→ Where exactly?')
  await chip.waitFor({ state: 'detached' })
  // After a reload the page has just what was stored. A note that was sent but not removed there
  // would come back with the next message.
  await page.reload()
  model.answers = [{ text: '| Pens | Ink |\n|---|---|\n| 12 | 34 |' }]
  expect(await send('And more.')).not.toContain('Follow-ups')

  // The figures of two cells are not one.
  await page.getByRole('cell', { name: '12' }).dragTo(page.getByRole('cell', { name: '34' }), {
    sourcePosition: { x: 1, y: 9 },
  })
  await page.getByRole('button', { name: 'Follow up' }).click()
  // The two cells are joined by a space. Without it the quote would read 1234.
  await page.getByText('12 34', { exact: true }).waitFor()
  await page.keyboard.type('Add them up')
  // Beside it, as somebody does who looks something up. What they press does its work.
  await page.getByRole('button', { name: 'To do' }).last().click({ delay: 200 })
  await page.getByRole('option', { name: 'Done' }).waitFor()
  await page.keyboard.press('Escape')
  // A click on the note opens it for editing, and the new text is kept without a press on Save:
  // the reload follows at once.
  await page.getByText('Add them up').click()
  await page.getByRole('textbox', { name: 'Follow up' }).fill('Add them up now')
  await page.reload()
  await page.getByRole('listitem').filter({ hasText: 'Add them up now' }).waitFor()

  // Their answer goes once its question is asked otherwise; the note is still there to be sent.
  await page.locator('[data-turn^=user]').last().hover()
  await page.getByRole('button', { name: 'Edit message' }).click()
  await page.getByRole('textbox', { name: 'Edit message' }).fill('And others.')
  await page.keyboard.press('Enter')
  // Typed while the edited message is under way, so the returning note must be set before this
  // text and not replace it.
  await page.keyboard.type('Typed meanwhile')
  // First the quote with the start of its table in brackets, then the note after an arrow, then
  // what was typed.
  const draft = '12 34 (Pens Ink …)\n→ Add them up now\n\nTyped meanwhile'
  await expect.poll(() => field.textContent()).toContain(draft)
  // Empties the composer, or the next test would send this text with its own.
  await field.fill('')
})

// Covers a retry whose connection closes just after the request has left, and a retry after the
// agent had already done part of the work.
test('a question that is tried again as the line breaks is not asked twice', async () => {
  // The failing status is what makes the Retry button appear.
  model.answers = [{ status: 400, text: 'No' }]
  await field.click()
  await page.keyboard.type('Add a row')
  await page.keyboard.press('Enter')
  const retry = page.locator('[data-panel]').getByRole('button', { name: 'Retry' })
  await retry.waitFor()
  // Wraps the browser's send so that the retry goes out and the socket closes right after it. The
  // server may have got the request while the page gets no reply on that line. The wrapper stays
  // until the page is loaded again.
  await page.evaluate(() => {
    const send = Reflect.get(WebSocket.prototype, 'send')
    // A plain function and not an arrow, because it needs the socket as its this.
    WebSocket.prototype.send = function (data) {
      send.call(this, data)
      if ((data as string).includes('retryMessage')) setTimeout(() => this.close())
    }
  })
  // The delay keeps the answer from arriving before the socket has closed.
  model.answers = [{ text: 'It is added.', delay: 500 }]
  await retry.click()
  await page.getByText('It is added.').waitFor()
  // A second turn with the same text would mean that the repeated request was taken for a new
  // question.
  expect(await page.locator('[data-turn^=user]', { hasText: 'Add a row' }).count()).toBe(1)

  // What the agent has done stays, and so does the failure, which is over once it has gone on.
  const look = { name: 'list_directory', arguments: { path: '.' } }
  // The first reply calls a tool and the second fails, so the failure comes after work that is
  // already done.
  model.answers = [{ toolCalls: [look] }, { status: 400, text: 'No' }]
  await field.click()
  await page.keyboard.type('Add another')
  await page.keyboard.press('Enter')
  await retry.waitFor()
  model.answers = [{ text: 'That, too.' }]
  await retry.click()
  await page.getByText('That, too.').waitFor()
  expect(await retry.count()).toBe(0)
})

// Relative names are looked for in two places: the folder of the workspace and that of the
// session. The files are written straight to disk before the answer names them.
test('an answer shows files that its agent names from where it works, and those of its chat', async () => {
  const [session] = await invoke(client, SESSIONS.getSessions)
  writeFileSync(join(session!.workspaceRootPath, 'sales.svg'), '<svg xmlns="http://www.w3.org/2000/svg"/>')
  writeFileSync(join(session!.workspaceRootPath, 'sales.html'), 'Sold out')
  writeFileSync(join(session!.sessionFolderPath!, 'data.html'), 'Of the chat')
  // Builds a fenced block with a small JSON object that names the page to show.
  const show = (src: string) => `\`\`\`html-preview\n{ "src": "${src}" }\n\`\`\``
  // Blank lines between the parts keep the picture and each block apart as Markdown.
  model.answers = [{ text: ['![Sales](sales.svg)', show('sales.html'), show('data.html')].join('\n\n') }]
  await field.click()
  await page.keyboard.type('Draw the sales')
  await page.keyboard.press('Enter')
  // Being attached is enough, since an empty drawing need not count as visible.
  await page.getByRole('img', { name: 'Sales', exact: true }).waitFor({ state: 'attached' })
  // The frames stand in the order of the answer, so the first must hold the page of the workspace
  // and the last that of the chat. It is used for the turn and again for the dialog with its
  // details.
  const showsPages = async (where: Locator) => {
    await where.frameLocator('iframe').first().getByText('Sold out').waitFor()
    await where.frameLocator('iframe').last().getByText('Of the chat').waitFor()
  }
  await showsPages(page.locator('[data-turn]').last())
  await page.getByRole('button', { name: 'More', exact: true }).last().click()
  await page.getByRole('menuitem', { name: 'View turn details' }).click()
  await showsPages(page.getByRole('dialog'))
  await page.keyboard.press('Escape')
})

test('an answer that comes while the user is on another page is unread, and found by a search that is open', async () => {
  // Kept so that it can be put back at the end; the slow reply would otherwise slow down the tests
  // that follow.
  const { fallback } = model
  // Three seconds are enough to leave the chat before the answer is there.
  model.fallback = () => ({ text: 'At last.', delay: 3000 })
  // The id is the last part of the route: 'a/b/c' gives 'c'.
  const id = new URL(page.url()).searchParams.get('route')!.split('/').at(-1)
  const readState = async () => (await invoke(client, SESSIONS.getSessions)).find((each) => each.id === id)
  await field.click()
  await page.keyboard.type('Take your time')
  await page.keyboard.press('Enter')
  await page.locator('[data-turn^=user]', { hasText: 'Take your time' }).waitFor()
  await page.getByRole('button', { name: 'New chat' }).first().click()
  await page.keyboard.press('Control+f')
  await page.keyboard.type('at last')
  // The wait has to be well above the delay of the answer.
  await expect.poll(readState, { timeout: 20_000 }).toMatchObject({ isProcessing: false, hasUnread: true })
  // The search was opened before the answer came, so it has to take in new text. It also ignores
  // case: 'at last' finds 'At last.'
  await page.getByText('1 result').waitFor()
  await page.keyboard.press('Escape')
  await page.keyboard.press('Escape')
  await page.goBack()
  // Going back to the chat is what marks it as read.
  await expect.poll(readState).toMatchObject({ hasUnread: false })
  model.fallback = fallback
})

test('the model that is chosen for a chat answers there, and is still named after a reload', async () => {
  // The model of the latest chat request. Title requests carry no tools and are passed over.
  const answering = () => model.requests.findLast(({ tools }) => tools)!.model
  const before = answering()
  // Taken from what answered last, so the test doesn't depend on which of the two is the default.
  const other = before === 'first-model' ? 'second-model' : 'first-model'
  await page.getByRole('button', { name: `Scripted ${before}` }).click()
  await page.getByRole('menuitem', { name: other }).click()
  await field.click()
  await page.keyboard.type('Who are you?')
  await page.keyboard.press('Enter')
  await expect.poll(answering).toBe(other)
  // The name on the button must come from what was stored with the chat, not from the state of the
  // page.
  await page.reload()
  await page.getByRole('button', { name: `Scripted ${other}` }).waitFor()
})

// Branches twice from the last panel, then once more while going elsewhere, and ends with three
// panels that the next tests use.
test('a branch opens in sight, ready to type in, beside as many panels as there are', async () => {
  // A chat whose agent is there offers no branch.
  await restartServer()
  await page.reload()
  // One panel is open at first, so the first branch makes two and the second three.
  for (const count of [2, 3]) {
    await page.locator('[data-panel]').last().getByRole('button', { name: 'More' }).last().click()
    await page.getByRole('menuitem', { name: 'Branch from this message' }).click()
    await expect.poll(() => page.locator('[data-panel]').count()).toBe(count)
    const branch = page.locator('[data-panel]').last()
    // The right edge of the new panel must lie within the window, which takes a scroll once the
    // panels no longer fit. It is polled because that may take a moment.
    await expect
      .poll(() => branch.evaluate((panel) => panel.getBoundingClientRect().right <= innerWidth))
      .toBe(true)
    // The menu's button would take the focus when the menu has gone.
    await page.getByRole('menu').waitFor({ state: 'detached' })
    // The text field of the branch has to hold the focus by itself. The typing below goes wherever
    // the focus is.
    await branch.getByRole('textbox').and(page.locator(':focus')).waitFor()
    await page.keyboard.type(`Panel ${count}`)
    await branch.getByRole('textbox').getByText(`Panel ${count}`).waitFor()
  }

  // Who goes elsewhere before it is there stays there.
  const branches = page.locator('[data-focus-zone="navigator"] [role=option]', { hasText: 'Branch of' })
  // Counted beforehand, because the branches made above are in the list already.
  const before = await branches.count()
  await page.locator('[data-panel]').first().getByRole('button', { name: 'More' }).last().click()
  await page.getByRole('menuitem', { name: 'Branch from this message' }).evaluate((item: HTMLElement) => {
    // Both clicks fall in one call, so the user has moved on before the server can answer with the
    // branch.
    item.click()
    const buttons = [...document.querySelectorAll('button')]
    buttons.find(({ textContent }) => textContent === 'New chat')!.click()
  })
  // Waits until the branch really exists. Only then does the unchanged number of panels show that
  // it didn't open.
  await expect.poll(() => branches.count()).toBe(before + 1)
  expect(await page.locator('[data-panel]').count()).toBe(3)
})

test('a chat that begins leaves the focus in the panel where one writes by now', async () => {
  // Found by the greeting of an empty chat, so it matches nothing more once the chat has begun.
  const begun = page.locator('[data-panel]', { hasText: 'What can I do for you?' })
  await begun.getByRole('textbox').click()
  await page.keyboard.type('Set off')
  // Both before the server has made the session.
  await begun.getByRole('button', { name: 'Send message' }).evaluate(async (button: HTMLElement) => {
    const panels = [...document.querySelectorAll('[data-panel]')]
    // Any panel but the one that sends will do for the focus.
    const other = panels.find((panel) => !panel.contains(button))!
    button.click()
    // Two frames let the page deal with the click before the focus moves on, as with somebody who
    // goes elsewhere just after sending.
    for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame)
    other.querySelector<HTMLElement>('[role=textbox]')!.focus()
  })
  await begun.waitFor({ state: 'detached' })
  await page.keyboard.type('Elsewhere')
  await page.locator('[data-panel]').getByRole('textbox').getByText('Elsewhere').waitFor()
  const composer = page.locator('[data-panel]', { hasText: 'Set off' }).getByRole('textbox')
  // The text went to the other panel, so the composer of the new chat must be empty.
  expect((await composer.textContent())!.trim()).toBe('')
})

test('what one opens comes into view, though its panel lies outside the window', async () => {
  await page.locator('[data-panel]').last().getByRole('textbox').click()
  // The last panel has the focus, and scrolling the row to its start pushes it out of the window.
  await page.locator('.panel-scroll').evaluate((row) => row.scrollTo({ left: 0 }))
  const isInView = () =>
    page
      .locator('[data-panel=focused]')
      .evaluate((panel) => panel.getBoundingClientRect().right <= innerWidth)
  // Makes sure that the panel is out of sight, or the check at the end would hold without any
  // scrolling.
  expect(await isInView()).toBe(false)
  await page.getByRole('button', { name: 'Settings' }).click()
  await expect.poll(isInView).toBe(true)
})

// Reloads at three moments: with the message still a draft, just after sending, and once the
// session exists but its file hasn't arrived. Text and file must be back in the composer each
// time.
test('a first message outlives a reload that comes before the server has it, with files of any size', async () => {
  // Without the panels of the others.
  await page.goto(new URL('?route=allSessions&ws=sales', page.url()).href)
  await page.getByText('What can I do for you?').waitFor()
  await field.click()
  await page.keyboard.type('Not lost')
  // Pastes a file of six million bytes by an event made in the page, so no file is needed on disk.
  await field.evaluate((element) => {
    const clipboardData = new DataTransfer()
    clipboardData.items.add(new File(['x'.repeat(6_000_000)], 'large.txt', { type: 'text/plain' }))
    element.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  })
  const file = page.getByRole('button', { name: 'Remove: large.txt' })
  await file.waitFor()
  // Runs inside the page, so it can use nothing from the test around it. It counts the entries of
  // all the caches together.
  const countKept = async () => {
    const names = await caches.keys()
    const kept = await Promise.all(names.map(async (name) => (await caches.open(name)).keys()))
    return kept.flat().length
  }
  // The file has to be stored before the reload, which would otherwise come too early and lose it.
  await expect.poll(() => page.evaluate(countKept)).toBe(1)
  await page.reload()
  await file.waitFor()
  // The text of the first message shows up in the address once the session has been made.
  const hasSession = () => page.url().includes('not-lost')
  // The first round reloads in the same call as the click, the second waits for the session. A
  // reload drops the changed send, so it is set again in each round.
  for (const isSessionThere of [false, true]) {
    await page.evaluate((isSessionThere) => {
      // As over a slow line: the file doesn't reach the server.
      const send = Reflect.get(WebSocket.prototype, 'send')
      WebSocket.prototype.send = function (data) {
        // The message with the file is dropped without an error, while the rest passes, so the
        // session can be made and still lack its file.
        if (!(data as string).includes('file:storeAttachment')) send.call(this, data)
      }
      document.querySelector<HTMLElement>('[aria-label="Send message"]')!.click()
      if (!isSessionThere) location.reload()
    }, isSessionThere)
    if (isSessionThere) {
      await expect.poll(hasSession).toBe(true)
      await page.reload()
    }
    await file.waitFor()
    expect(await field.textContent()).toContain('Not lost')
    // The address must leave the unfinished session, as the message is a draft again.
    await expect.poll(hasSession).toBe(false)
  }
})

// The chat is opened while no server runs, so its content can't be loaded until the restart.
test('a chat that could not be read is there as soon as the server is back', async () => {
  const failure = page.getByText('The content could not be loaded')
  await restartServer(async () => {
    await page
      .locator('[data-focus-zone="navigator"] [role=option]', { hasText: 'Branch of' })
      .first()
      .click()
    // The failure has to be on the page before the server returns, or the test would see an
    // ordinary load.
    await failure.waitFor()
  })
  // The one of the banner.
  await page.getByRole('button', { name: 'Retry' }).first().click()
  await page.locator('[data-turn^=user]').first().waitFor()
  // The message about the failure has to go as well, not just stand beside the loaded turns.
  await expect.poll(() => failure.count()).toBe(0)
})

test('what stands a little above the view is drawn before one sees it', async () => {
  // Thirty paragraphs push the diagram above the view when the chat stands at its end.
  const lines = Array.from({ length: 30 }, (_, i) => `Line ${i}`)
  const text = ['```mermaid\nflowchart TD\nA[Drawn]\n```', ...lines].join('\n\n')
  model.fallback = ({ tools }) => ({ text: tools ? text : 'A diagram' })
  await page.getByRole('button', { name: 'New chat' }).first().click()
  await page.getByText('What can I do for you?').waitFor()
  await field.click()
  await page.keyboard.type('Draw it')
  await page.keyboard.press('Enter')
  const end = page.getByText('Line 29', { exact: true })
  await end.waitFor()
  // The answer has to be complete before the reload, which then shows it as a stored chat.
  await page.locator('[data-panel]').getByRole('status').waitFor({ state: 'detached' })
  // The chat opens at its end.
  await page.reload()
  await end.waitFor()
  const diagram = page.locator('.markdown-diagram').getByText('Drawn')
  // The word is found inside the diagram, which means that it has been drawn and is no longer just
  // source text.
  await diagram.waitFor({ state: 'attached' })
  // A negative lower edge puts the diagram wholly above the window: it was drawn without being
  // scrolled into view.
  expect(await diagram.evaluate((element) => element.getBoundingClientRect().bottom)).toBeLessThan(0)
})
