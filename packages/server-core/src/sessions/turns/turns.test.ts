/*
 * Runs conversations end to end against a session server whose model speaks from a script, and
 * checks them from three sides: the messages kept in the session, the events pushed to clients and
 * the requests the model received. A test opens a session, queues what the model shall say, sends
 * messages, waits with `isOver` and then compares. One server serves the whole run, so scripts and
 * recordings are emptied before each test, while a global permission mode, a spy or a replaced
 * function of the context stays in force until the test that set it puts it back. Timing matters
 * in many tests: slow answers and sleeping shell commands keep a turn open long enough for
 * something else to happen in it.
 */
import { writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { getSessionDraft } from '@lumet/shared/config/drafts/session-drafts'
import { OrvanDadud } from '@lumet/shared/dadud/backend/orvan-dadud'
import { EngineConnection } from '@lumet/shared/dadud/backend/process/engine-connection'
import { tellTime } from '@lumet/shared/prompts/turn-context'
import type { TavrelDataSourceRecord } from '@lumet/shared/warehouse/data-source-types'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { ScriptedAnswer } from '../../../../../tests/model-endpoint/model-endpoint'
import { createDataSource, updateDataSource } from '../../warehouse/data-source-store'
import { sendDadudMessage } from '../agents/session-spawning'
import { startSessionServer, type SessionServer } from '../fixtures/session-server'

/**
 * Shared by the tests below, as is its `context`: whatever a test swaps there is what the next one
 * finds.
 */
let server: SessionServer
/** What the model says next; titles have no tools and don't count. */
let answers: ScriptedAnswer[]

// A request without tools gets 'A title' and takes nothing from `answers`. That holds for the
// summary of a compaction too, which is why tests that need to slow down or fail a `/compact` put
// their script into `server.model.answers` instead. Once `answers` has run out, the model says
// 'Fine.', so that a test scripts only the replies it cares about.
beforeAll(async () => {
  server = await startSessionServer(({ tools }) =>
    tools ? (answers.shift() ?? { text: 'Fine.' }) : { text: 'A title' },
  )
})
// The two recordings are emptied in place, because the server holds the same arrays. `answers` may
// be replaced by a new array, since the callback above reads the variable anew at each request.
beforeEach(() => {
  answers = []
  server.events.length = 0
  server.model.requests.length = 0
})
afterAll(() => server.close())

/**
 * Gives the live session object and not a copy, so tests can read its state and also plant
 * messages in it. With 'allow-all', scripted shell commands run without a permission request that
 * nobody would answer.
 */
async function open() {
  const { id } = await server.manager.createSession(server.workspace.id, { permissionMode: 'allow-all' })
  return server.manager.context.sessions.get(id)!
}

/**
 * Looks at the newest event among 'user_message' and 'complete'. A message that was queued a
 * moment ago therefore counts as not over, even if an earlier turn has completed. The other side
 * of it: a 'complete' left from the turn before satisfies this at once, until a new 'user_message'
 * is pushed. Tests that retry or edit a message mostly empty the events first for that reason.
 */
const isOver = () =>
  vi.waitFor(() => {
    const last = server.events.findLast(({ type }) => ['user_message', 'complete'].includes(type))
    expect(last?.type).toBe('complete')
  })
const tell = (event: string) => server.events.filter(({ type }) => type === event)
/** Long enough to be stopped; its first words have come. */
async function startLongAnswer(sessionId: string) {
  // A hundred pieces at 50 ms take about 5 seconds, while `vi.waitFor` gives up after one by
  // default. If `isOver` passes after a stop, it was the stop that ended the turn and not the end
  // of the text.
  answers.push({ text: Array<string>(100).fill('on '), pieceDelay: 50 })
  // Not awaited, because `sendMessage` completes only when its turn has ended.
  void server.manager.sendMessage(sessionId, 'Talk')
  await vi.waitFor(() => expect(tell('text_delta').length).toBeGreaterThan(0))
}
/** Role and text of each message. */
const textsOf = ({ messages }: Awaited<ReturnType<typeof open>>) =>
  messages.map(({ role, content }) => `${role}: ${content}`)
/** What the model read last, of each turn or tool call. */
const asked = () =>
  server.model.requests.flatMap(({ tools, messages }) => (tools ? [JSON.stringify(messages.at(-1))] : []))

// The three calls begin in the same tick. `takeMessage` claims the turn before its first wait, so
// 'One' gets it and the others find the session processing; the chain in `lastAcceptance` then
// keeps 'Two' ahead of 'Three'. The slow first answer has no tool call at which the engine could
// take the waiting messages in, so they need turns of their own.
test('messages that wait get their turns in order, and one end comes after all', async () => {
  const { manager } = server
  const managed = await open()
  answers.push({ text: ['Slow', ' answer'], pieceDelay: 100 })
  await Promise.all(['One', 'Two', 'Three'].map((text) => manager.sendMessage(managed.id, text)))
  await isOver()
  expect(textsOf(managed)).toEqual([
    'user: One',
    'assistant: Slow answer',
    'user: Two',
    'assistant: Fine.',
    'user: Three',
    'assistant: Fine.',
  ])
  // Clients take 'complete' as the end of the work, so none may come between turns while messages
  // still wait.
  expect(tell('complete')).toHaveLength(1)
})

// The third question brings no time zone. `noteTurnMessage` then keeps the one the session had, so
// it is still Bogota and not the zone of the server.
test('each question has the day of whoever asked it, and what follows by itself too', async () => {
  const managed = await open()
  for (const timeZone of ['Asia/Tokyo', 'America/Bogota', undefined]) {
    await server.manager.sendMessage(managed.id, 'Sales of today?', { options: { timeZone } })
  }
  expect(asked().map((text) => /the time zone (\S+)\./.exec(text)?.[1])).toEqual([
    'Asia/Tokyo',
    'America/Bogota',
    'America/Bogota',
  ])
})

test('what waited until the next day asks about the day on which it was written', async () => {
  const managed = await open()
  // 600 minutes, that is ten hours ago.
  const writtenAt = Date.now() - 600 * 60_000
  await server.manager.sendMessage(managed.id, 'Sales of today?', { options: { writtenAt } })
  await server.manager.sendMessage(managed.id, 'And now?')
  await server.manager.sendMessage(managed.id, 'Yes', { options: { writtenAt } })
  const told = `This message has waited since ${tellTime(writtenAt)}:`
  // The second message has no `writtenAt` of its own, so `acceptMessage` fills in the present time
  // and nothing is said of waiting. The third is dated ten hours back again.
  expect(asked().map((text) => text.includes(told))).toEqual([true, false, true])
  // Only the third message was written before an answer that the session already has. The first is
  // just as old, but nothing had been answered yet.
  expect(asked().map((text) => text.includes('before your last answer was there'))).toEqual([
    false,
    false,
    true,
  ])
})

// Two scripted answers suffice for both messages: the tool call, and 'Both.' once its result is
// in. Had 'And this' got a turn of its own, a further 'Fine.' would stand at the end.
test('a message that the engine takes at a tool call needs no turn of its own', async () => {
  const { manager } = server
  const managed = await open()
  // The command sleeps so that the second message arrives while the tool is still running.
  const command = { command: 'sleep 0.2', description: 'Wait' }
  answers.push({ toolCalls: [{ name: 'run_shell_command', arguments: command }] }, { text: 'Both.' })
  void manager.sendMessage(managed.id, 'Do it')
  await vi.waitFor(() => expect(tell('tool_start')).toHaveLength(1))
  await manager.sendMessage(managed.id, 'And this')
  await isOver()
  expect(textsOf(managed)).toEqual([
    'user: Do it',
    expect.stringMatching(/^tool: /),
    'user: And this',
    'assistant: Both.',
  ])
  // 'Do it' is accepted at once. 'And this' is pushed twice, first as queued behind the running
  // turn and then as accepted when the engine takes it.
  expect(tell('user_message').map((event) => 'status' in event && event.status)).toEqual([
    'accepted',
    'queued',
    'accepted',
  ])
})

// 'Two' carries a file, which sets it apart from the message in the test before. 'Three' is plain
// text and could be taken at the tool call, but then it would overtake 'Two'.
test('a message that the running turn can’t take keeps the next one behind it', async () => {
  const { manager } = server
  const managed = await open()
  const command = { command: 'sleep 0.3', description: 'Wait' }
  answers.push({ toolCalls: [{ name: 'run_shell_command', arguments: command }] })
  void manager.sendMessage(managed.id, 'One')
  await vi.waitFor(() => expect(tell('tool_start')).toHaveLength(1))
  const path = join(manager.getSessionPath(managed.id)!, 'attachments', 'a.txt')
  writeFileSync(path, 'a')
  const file = { id: 'a', type: 'text', name: 'a.txt', mimeType: 'text/plain', size: 1 } as const
  await manager.sendMessage(managed.id, 'Two', { storedAttachments: [{ ...file, storedPath: path }] })
  await manager.sendMessage(managed.id, 'Three')
  await isOver()
  const said = managed.messages.filter(({ role }) => role === 'user').map(({ content }) => content)
  expect(said).toEqual(['One', 'Two', 'Three'])
})

// The changes are functions because the table is built when the tests are registered, before
// `beforeAll` has set `server`. The notes are looked for in JSON, where a quotation mark appears
// with a backslash before it.
test.each<[string, (id: string) => Promise<unknown>, string]>([
  [
    'data',
    async (id) => server.manager.setSessionDataSource(id, 'stock'),
    'before your last answer was there',
  ],
  [
    'files',
    (id) => server.manager.updateWorkingDirectory(id, tmpdir()),
    'folder was changed after the answer to \\"How many?',
  ],
])('a question about other %s waits for the running turn', async (_what, chooseOther, note) => {
  const { manager, model } = server
  const managed = await open()
  const command = { command: 'sleep 0.2', description: 'Wait' }
  answers.push({ toolCalls: [{ name: 'run_shell_command', arguments: command }] }, { text: 'Of the shop.' })
  void manager.sendMessage(managed.id, 'How many?')
  await vi.waitFor(() => expect(tell('tool_start')).toHaveLength(1))
  // The change falls into the running tool call. Without it, the next question would join the turn
  // as 'And this' does above; here it has to come after 'Of the shop.', since that answer still
  // belongs to the old choice.
  await chooseOther(managed.id)
  await manager.sendMessage(managed.id, 'And here?')
  await isOver()
  expect(textsOf(managed)).toEqual([
    'user: How many?',
    expect.stringMatching(/^tool: /),
    'assistant: Of the shop.',
    'user: And here?',
    'assistant: Fine.',
  ])
  expect(JSON.stringify(model.requests.at(-1)!.messages.at(-1))).toContain(note)
  await manager.sendMessage(managed.id, 'Good')
  await isOver()
  // The note is told once: with the first question after the change, and not with the one that
  // follows.
  expect(JSON.stringify(model.requests.at(-1)!.messages.at(-1))).not.toMatch(/was changed|was there/)
})

test('figures count as those of other data only once other data was asked', async () => {
  const { manager, model } = server
  const managed = await open()
  // Picks the sources one after the other but asks only about the last, so that a source can be
  // chosen and left again without any question put to it. Gives the last message the model read,
  // as JSON.
  const ask = async (dataSourceIds: string[]) => {
    for (const id of dataSourceIds) await manager.setSessionDataSource(managed.id, id)
    await manager.sendMessage(managed.id, `How many in ${dataSourceIds.at(-1)}?`)
    await isOver()
    return JSON.stringify(model.requests.at(-1)!.messages.at(-1))
  }
  await ask(['shop'])
  // Goes to stock and back to shop before asking. The previous answer came from shop as well, so
  // no warning is due.
  expect(await ask(['stock', 'shop'])).not.toContain('may come from another database')
  // Here the source does differ from that of the last answer, and the note names the question
  // after which it changed. The next line does the same in the other direction.
  expect(await ask(['stock'])).toContain('after the answer to \\"How many in shop?')
  expect(await ask(['shop'])).toContain('after the answer to \\"How many in stock?')
  // What was found of the shop is still there when an answer that failed is tried again.
  answers.push({ toolCalls: [{ name: 'run_shell_command', arguments: { command: 'echo 42' } }] })
  // The tool has run and printed its figure before the turn fails, so the retry goes on with a
  // result that was found under 'shop' although 'stock' is chosen by then.
  answers.push({ status: 400, text: 'No' })
  await ask(['shop'])
  // The failed turn has pushed its 'complete' already, and `isOver` would take that for the end of
  // the retry.
  server.events.length = 0
  await manager.setSessionDataSource(managed.id, 'stock')
  await manager.retryMessage(managed.id, managed.messages.findLast(({ role }) => role === 'user')!.id)
  await isOver()
  // Searches the whole request and not just its last message, as `ask` does.
  expect(JSON.stringify(model.requests.at(-1))).toContain('changed or replaced since you began')
  await ask(['shop'])
  // The clock was set back since.
  for (const message of managed.messages) message.timestamp += 3_600_000
  // With 3,600,000 ms added, the stored messages lie an hour ahead of the clock. The new question
  // is thus dated before the answers that it follows, and the change must still be noticed.
  managed.lastMessageAt = managed.messages.at(-1)!.timestamp
  expect(await ask(['stock'])).toContain('after the answer to \\"How many in shop?')
})

test('an answer whose data source is changed meanwhile says so', async () => {
  const { manager } = server
  const managed = await open()
  const shop = { id: 'shop', name: 'Shop', port: 5432, database: 'sales' } as TavrelDataSourceRecord
  await manager.setSessionDataSource(managed.id, shop.id)
  const command = { command: 'sleep 0.2', description: 'Wait' }
  answers.push({ toolCalls: [{ name: 'run_shell_command', arguments: command }] })
  void manager.sendMessage(managed.id, 'How many?')
  await vi.waitFor(() => expect(tell('tool_start')).toHaveLength(1))
  // Three reports and one notice. A new name alone moves no data, a new database during the turn
  // does, and the same report after the end concerns no running answer.
  manager.tellOfMovedData(shop, { ...shop, name: 'The shop' })
  manager.tellOfMovedData(shop, { ...shop, database: 'stock' })
  await isOver()
  manager.tellOfMovedData(shop, { ...shop, database: 'stock' })
  const message = expect.stringContaining('“Shop” was changed') as unknown
  expect(tell('info')).toEqual([expect.objectContaining({ message })])
})

// The notice is due once, at the first real answer after the move. Renaming the source doesn't
// cause it, and a failed turn doesn't use it up.
test('the first answer since a data source leads elsewhere says so', async () => {
  const { manager } = server
  const managed = await open()
  const place = { host: 'db.example', port: 1, user: 'me', password: '', database: 'sales' }
  const { id } = await createDataSource({ name: 'Shop', ...place })
  await manager.setSessionDataSource(managed.id, id)
  const ask = async () => {
    await manager.sendMessage(managed.id, 'How many?')
    await isOver()
  }
  // An answer from the old place has to exist first, or there would be nothing for the later ones
  // to differ from.
  await ask()
  await updateDataSource(id, { name: 'The shop' })
  await ask()
  await updateDataSource(id, { port: 2 })
  // Neither of these is an answer.
  managed.messages.push({ id: 'f', role: 'error', content: 'No engine', timestamp: Date.now() })
  // Fails the next `ask`. The one after that gives the notice, and the last shows that it isn't
  // repeated.
  answers.push({ status: 400, text: 'No' })
  await ask()
  await ask()
  await ask()
  const message = expect.stringContaining('“The shop” was changed since') as unknown
  // The events were not emptied since the test began, so this one entry stands for all five
  // questions. It has the new name, as the source was renamed before it was moved.
  expect(tell('info')).toEqual([expect.objectContaining({ message })])

  // So does one that goes on from what was found before.
  const look = { name: 'run_shell_command', arguments: { command: 'echo 42' } }
  // The tool result from port 2 stays in the conversation when the turn fails. The retry builds on
  // it after the move to port 3 and has to say so.
  answers.push({ toolCalls: [look] }, { status: 400, text: 'No' })
  await ask()
  await updateDataSource(id, { port: 3 })
  server.events.length = 0
  await manager.retryMessage(managed.id, managed.messages.findLast(({ role }) => role === 'user')!.id)
  await isOver()
  expect(tell('info')).toHaveLength(1)
  await ask()
  // Still one: the notice that came with the retry covers the question after it.
  expect(tell('info')).toHaveLength(1)
})

test('a branch takes along what was said, with its pictures, and not what waits', async () => {
  const { manager, workspace } = server
  const managed = await open()
  const storedPath = join(tmpdir(), 'photo.png')
  writeFileSync(storedPath, 'PNG')
  const photo = {
    id: 'p',
    type: 'image',
    name: 'photo.png',
    mimeType: 'image/png',
    size: 3,
    storedPath,
  } as const
  // Planted directly in the session, so that one message can be marked as waiting without a turn
  // that runs.
  managed.messages = [
    { id: 'said', role: 'user', content: 'Said', timestamp: 1, attachments: [photo] },
    { id: 'waits', role: 'user', content: 'Waits', timestamp: 2, isQueued: true },
    { id: 'answer', role: 'assistant', content: 'So far', timestamp: 3 },
  ]
  const from = { branchFromSessionId: managed.id, branchFromMessageId: 'answer' }
  const { id, messages } = await manager.createSession(workspace.id, from)
  // 'waits' stands before the branch point and is left out all the same, because it is still
  // queued in the parent.
  expect(messages.map(({ id }) => id)).toEqual(['said', 'answer'])
  await manager.sendMessage(id, 'Look again')
  await isOver()
  await manager.sendMessage(id, 'And again')
  await isOver()
  const sent = JSON.stringify(server.model.requests.findLast(({ tools }) => tools)!.messages)
  // A text that is split at something it contains once gives two parts. The picture thus reaches
  // the model, but the second question doesn't bring it along again.
  expect(sent.split('data:image/png;base64,')).toHaveLength(2)
})

test('a branch knows of its parent after /compact, and when its first message is said anew', async () => {
  const { manager, workspace } = server
  const managed = await open()
  // Forty messages from 'Fact 0' to 'Fact 39'. Even numbers are the user's and odd ones the
  // assistant's, so 'said-39' below is the last answer and 'said-38' the last question.
  managed.messages = Array.from({ length: 40 }, (_, i) => ({
    id: `said-${i}`,
    role: i % 2 ? 'assistant' : 'user',
    content: `Fact ${i}`,
    timestamp: i + 1,
  }))
  const from = { branchFromSessionId: managed.id, branchFromMessageId: 'said-39' }
  const { id } = await manager.createSession(workspace.id, from)
  const branch = manager.context.sessions.get(id)!
  await manager.sendMessage(id, '/compact')
  await isOver()
  // The compaction asks the model without tools, and `asked` leaves such requests out.
  expect(asked()).toEqual([])
  await manager.sendMessage(id, 'And now?')
  await isOver()
  server.events.length = 0
  await manager.updateMessageContent(
    id,
    branch.messages.findLast(({ role }) => role === 'user')!.id,
    'And then?',
  )
  await isOver()
  // Two entries, for the question and for its new wording. What came from the parent must be told
  // both times, since the new wording takes the place of the message that had carried it.
  expect(asked()).toEqual([expect.stringContaining('Fact 0'), expect.stringContaining('Fact 0')])

  const other = await manager.createSession(workspace.id, from)
  for (const text of ['Fact A', 'Fact B']) {
    server.events.length = 0
    await manager.updateMessageContent(other.id, 'said-38', text)
    await isOver()
    // JSON writes line breaks as escapes, so `.*` can run across the whole message. What was
    // inherited comes first and the new words after it.
    expect(asked().at(-1)).toMatch(new RegExp(`Fact 0.*${text}`))
  }
})

// The inherited answer to 'row-0' may have changed something outside the chat already. Saying the
// question anew doesn't undo that, so the agent is warned before it reads the new words.
test('a branch whose only message is said anew knows that its work may be done', async () => {
  const { manager, workspace } = server
  const managed = await open()
  managed.messages = ['user', 'assistant'].map((role, i) => ({
    id: `row-${i}`,
    role: role as 'user',
    content: 'Add a row',
    timestamp: i + 1,
  }))
  const from = { branchFromSessionId: managed.id, branchFromMessageId: 'row-1' }
  const { id } = await manager.createSession(workspace.id, from)
  await manager.updateMessageContent(id, 'row-0', 'Add one row')
  await isOver()
  expect(asked().at(-1)).toMatch(/look before you repeat it.*Add one row/s)
})

test('a branch of a compacted chat knows the summary', async () => {
  const { manager, workspace } = server
  const managed = await open()
  for (const text of ['One', '/compact']) {
    await manager.sendMessage(managed.id, text)
    await isOver()
  }
  const from = { branchFromSessionId: managed.id, branchFromMessageId: managed.messages.at(-1)!.id }
  const { id } = await manager.createSession(workspace.id, from)
  // So does a branch of that.
  const again = { branchFromSessionId: id, branchFromMessageId: from.branchFromMessageId }
  // The second branch is made while this list is built, before the first one has been sent
  // anything, so it inherits the summary and not a later answer. The copied message keeps its id,
  // which is why the same `branchFromMessageId` works in both.
  for (const branch of [id, (await manager.createSession(workspace.id, again)).id]) {
    await manager.sendMessage(branch, 'And now?')
    await isOver()
    // 'A title' is the summary here: the model gives that text for any request without tools.
    expect(asked().at(-1)).toContain(`\\n\\nA title\\n</session_transfer_summary>`)
  }
})

test('what was stopped before the agent had it is asked in its new words only', async () => {
  const { manager } = server
  const managed = await open()
  const start = vi.spyOn(EngineConnection.prototype, 'ensureProcess')
  // Holds back the first start of the engine by 600 ms. The mock is good for one call, so the call
  // inside it reaches the real method.
  start.mockImplementationOnce(async function (this: EngineConnection) {
    await sleep(600)
    await this.ensureProcess()
  })
  void manager.sendMessage(managed.id, 'Old')
  // Polls each millisecond, as the stop must fall into those 600 ms, after the message has its
  // place in the session.
  await vi.waitFor(() => expect(managed.messages).toHaveLength(1), { interval: 1 })
  await manager.cancelProcessing(managed.id)
  await isOver()
  server.events.length = 0
  await manager.updateMessageContent(managed.id, managed.messages[0]!.id, 'New')
  await isOver()
  start.mockRestore()
  // A single request, with the new words. If the stopped message had reached the model as well,
  // 'Old' would stand in a request of its own.
  expect(asked()).toEqual([expect.stringContaining('New')])
  expect(textsOf(managed)).toEqual(['user: New', 'assistant: Fine.'])
})

test('a failed turn that is tried again goes on from what was done in it', async () => {
  const { manager } = server
  const managed = await open()
  const command = { command: 'echo paid', description: 'Pay' }
  answers.push({ toolCalls: [{ name: 'run_shell_command', arguments: command }] })
  // The second answer breaks off after 'I have', which fails the turn after the command has run.
  // The third is for the retry.
  answers.push({ text: 'I have', breakOff: true }, { text: 'It is paid.' })
  await manager.sendMessage(managed.id, 'Pay once')
  await isOver()
  const { id } = managed.messages[0]!
  // Two people may look at it.
  await Promise.all([manager.retryMessage(managed.id, id), manager.retryMessage(managed.id, id)])
  await isOver()
  expect(asked().at(-1)).toContain('Your answer broke off')
  // One tool message and one final answer: the command isn't run again, and the two simultaneous
  // retries make one turn between them. A second turn would have added 'Fine.'.
  expect(textsOf(managed)).toEqual([
    'user: Pay once',
    expect.stringMatching(/^tool: /),
    'assistant: I have',
    expect.stringMatching(/^error: /),
    'assistant: It is paid.',
  ])
})

test('after a stop the agent hears of it once, and the user has read the answer and has the waiting texts back', async () => {
  const { manager } = server
  const managed = await open()
  await startLongAnswer(managed.id)
  // Set by hand, so that the check below shows the stop clearing it for a session that is being
  // viewed.
  managed.hasUnread = true
  manager.setActiveViewingSession(managed.id, server.workspace.id)
  await manager.sendMessage(managed.id, 'Later')
  await manager.cancelProcessing(managed.id, false, 'ana')
  await isOver()
  expect(managed.hasUnread).toBe(false)
  // Of several windows, the one with the stop gets them.
  expect(tell('interrupted').map((event) => 'queuedMessages' in event && event.queuedMessages)).toEqual([
    undefined,
    ['Later'],
  ])
  expect(textsOf(managed)).not.toContain('user: Later')
  for (const text of ['Now', 'Then']) {
    await manager.sendMessage(managed.id, text)
    await isOver()
  }
  // Belongs to 'Talk', 'Now' and 'Then'. `buildPrompt` adds the reminder while `wasInterrupted` is
  // set, and `playTurn` clears that just before the agent is asked, so 'Then' is without it.
  // 'Later' never got a request.
  expect(asked().map((text) => text.includes('was interrupted by the user'))).toEqual([false, true, false])
})

test('a stop that was long on its way ends no turn that somebody else has begun since', async () => {
  const { manager } = server
  const managed = await open()
  // In each row 'ana' sends the message and `stopper` presses stop. `waited` is how many
  // milliseconds the stop was on its way, and `seen` says which of the user's messages the stopper
  // had before them: -1 is the one now being answered, -2 the one before it. Five seconds go back
  // to before the turn began, so a stop by 'bo' may have meant an earlier one, whereas 'ana' knows
  // what she sent herself.
  const stops = [
    { stopper: 'bo', waited: 5000, isHeard: false },
    { stopper: 'ana', waited: 5000, isHeard: true },
    // The clock of a messenger may be ahead.
    { stopper: 'bo', waited: 0, isHeard: true, writtenAt: Date.now() + 60_000 },
    // Counted from the end of the user's messages.
    { stopper: 'bo', waited: 0, seen: [-2], isHeard: false },
    { stopper: 'ana', waited: 0, seen: [-2], isHeard: true },
    { stopper: 'bo', waited: 5000, seen: [-1], isHeard: true },
    // It was seen waiting.
    { stopper: 'bo', waited: 0, seen: [-2, -1], isHeard: true },
    // It goes on with what was seen.
    { stopper: 'bo', waited: 5000, seen: [-2], hidden: true, isHeard: true },
  ]
  for (const { stopper, waited, seen, isHeard, writtenAt, hidden } of stops) {
    // Otherwise the 'text_delta' and 'interrupted' events of the row before would count for this
    // one.
    server.events.length = 0
    // The second piece comes 400 ms after the first, which leaves time for the stop, and lets a
    // turn that isn't stopped end by itself soon after.
    answers.push({ text: ['So ', 'it is.'], pieceDelay: 400 })
    // `writtenAt` is left out when the row has none. `acceptMessage` spreads these options over
    // its default of the present time, and an explicit `undefined` would overwrite that.
    const options = { hidden, ...(writtenAt && { writtenAt }) }
    void manager.sendMessage(managed.id, 'Talk', { options, eventClientId: 'ana' })
    await vi.waitFor(() => expect(tell('text_delta').length).toBeGreaterThan(0))
    const said = managed.messages.filter(({ role }) => role === 'user')
    const seenIds = seen?.map((place) => said.at(place)!.id)
    await manager.cancelProcessing(managed.id, false, stopper, waited, seenIds)
    await isOver()
    expect(tell('interrupted').length > 0).toBe(isHeard)
  }
})

test.each([undefined, 'bo'])(
  'what waits goes back to the windows that wrote it, also if %s stops',
  async (stopper) => {
    const { manager } = server
    const managed = await open()
    const { eventSink, pickClient } = manager.context
    const told: unknown[] = []
    // Stands for a window that was closed: a text from 'gone' is offered to 'ana'.
    manager.context.pickClient = (_, preferred) => (preferred === 'gone' ? 'ana' : preferred)
    // Notes to whom each 'interrupted' event goes and then passes the event on, because `isOver`
    // depends on what the real sink records.
    manager.context.eventSink = (push, target, ...args) => {
      const [{ type, queuedMessages }] = args as unknown as [{ type: string; queuedMessages?: string[] }]
      if (type === 'interrupted') told.push([target, queuedMessages])
      eventSink!(push, target, ...args)
    }
    await startLongAnswer(managed.id)
    // Delivered one after the other, so the order in the queue is certain. `deliverMessage`
    // completes when a message is stored, whereas its turn would be far off.
    for (const [text, writer] of Object.entries({ Later: 'ana', 'And this': 'bo', Last: 'gone' }))
      await manager.deliverMessage(managed.id, text, { eventClientId: writer })
    const options = { optimisticMessageId: 'telegram-7-1' }
    await manager.deliverMessage(managed.id, 'From a phone', { options })
    await manager.cancelProcessing(managed.id, false, stopper)
    await isOver()
    // The workspace hears of the stop without any texts, and then each window gets its own. 'Last'
    // has lost its window: it goes to 'bo' if he pressed stop, and otherwise to the substitute
    // 'ana'. 'From a phone' is in no list, for no window wrote it.
    expect(told).toEqual([
      [{ to: 'workspace', workspaceId: server.workspace.id }, undefined],
      [{ to: 'client', clientId: 'ana' }, stopper ? ['Later'] : ['Later', 'Last']],
      [{ to: 'client', clientId: 'bo' }, stopper ? ['And this', 'Last'] : ['And this']],
    ])
    Object.assign(manager.context, { eventSink, pickClient })
  },
)

test('a stop leaves said what the engine has recorded, and lets it wait no longer', async () => {
  const { manager } = server
  const managed = await open()
  await startLongAnswer(managed.id)
  await manager.deliverMessage(managed.id, 'Asked before a crash')
  // Makes the waiting message look as if the engine had recorded it. The agent then knows of it,
  // so the stop may not hand it back like 'Later' in the tests above; it stays in the chat and
  // merely ceases to be queued.
  managed.recordedMessageIds.add(managed.messageQueue[0]!.messageId)
  await manager.cancelProcessing(managed.id)
  await isOver()
  expect(managed.messages.find(({ content }) => content === 'Asked before a crash')?.isQueued).toBe(false)
})

test('what waits goes back to whoever wrote it, also when only a colleague is there', async () => {
  const { manager } = server
  const managed = await open()
  const { pickClient, getWriter } = manager.context
  // Only the window of 'bo' is open. `takeMessage` asks `getWriter` who is behind the sending
  // window, so 'Later' is known as a text of 'ana', for whom no window can be picked.
  Object.assign(manager.context, {
    pickClient: (_id: string, _preferred?: string, writer = 'bo') =>
      writer === 'bo' ? 'window-of-bo' : undefined,
    getWriter: (clientId: string) => (clientId === 'window-of-bo' ? 'bo' : 'ana'),
  })
  await startLongAnswer(managed.id)
  await manager.deliverMessage(managed.id, 'Later', { eventClientId: 'window-of-ana' })
  await manager.cancelProcessing(managed.id, false, 'window-of-bo')
  await isOver()
  // The one who pressed stop gets nothing, although his is the only window there. The text waits
  // in the draft of its writer.
  expect(getSessionDraft(managed.id, 'bo')).toBeNull()
  expect(getSessionDraft(managed.id, 'ana')).toEqual({ text: 'Later' })
  Object.assign(manager.context, { pickClient, getWriter })
})

test('what was said is known after a stop, however early it came', async () => {
  const { manager } = server
  // Stops the turn as soon as `isDue` holds and then sends a second message. The model must find
  // the stopped one exactly once, hence two parts after the split, and ahead of the new one. Until
  // `playTurn` hands over to `chat`, this rests on `tellAgentOfMessage`; from then on the agent
  // has the prompt itself.
  const stopWhen = async (isDue: () => boolean, managed: Awaited<ReturnType<typeof open>>) => {
    void manager.sendMessage(managed.id, 'Drop table x')
    await vi.waitFor(() => expect(isDue()).toBe(true), { interval: 1 })
    await manager.cancelProcessing(managed.id)
    await isOver()
    await manager.sendMessage(managed.id, 'Do it now')
    await isOver()
    const told = JSON.stringify(server.model.requests.findLast(({ tools }) => tools)!.messages)
    expect(told.split('Drop table x')).toHaveLength(2)
    expect(told.indexOf('Do it now')).toBeGreaterThan(told.indexOf('Drop table x'))
  }
  const { operations } = manager.context
  // Before there is an agent, before that has its sources, and before the engine has the prompt.
  const create = vi.spyOn(operations, 'getOrCreateDadud')
  const chat = vi.spyOn(OrvanDadud.prototype, 'chat')
  // The first condition holds at once, the other two when the spied method has been called. Each
  // is tried with the first message of a chat and with a later one, as a later one finds an agent
  // that exists already.
  for (const isDue of [() => true, () => create.mock.calls.length > 0, () => chat.mock.calls.length > 0]) {
    for (const isNew of [true, false]) {
      const managed = await open()
      if (!isNew) await manager.sendMessage(managed.id, 'Hello')
      if (!isNew) await isOver()
      server.events.length = 0
      // Sets the call counts to zero, as the calls made for 'Hello' would fulfil `isDue` too
      // early. The spies themselves go on calling the real methods.
      vi.clearAllMocks()
      await stopWhen(isDue, managed)
    }
  }
  vi.restoreAllMocks()
})

test('what was stopped while the chat was still read is over for the next server too', async () => {
  const { manager } = server
  const { operations, unfinished } = manager.context
  const managed = await open()
  // The executor of a promise runs at once, so this is replaced by `resolve` before anyone calls
  // it. Calling it lets the reading of the history come to its end.
  let goOn = () => {}
  const reading = new Promise<void>((resolve) => (goOn = resolve))
  vi.spyOn(operations, 'ensureMessagesLoaded').mockReturnValueOnce(reading)
  const sent = manager.sendMessage(managed.id, 'Drop table x')
  // The turn is claimed already, though the message hasn't been accepted: `takeMessage` claims
  // before its first wait.
  await manager.cancelProcessing(managed.id)
  // What happens when the turn doesn't end by itself.
  await operations.onProcessingStopped(managed.id, 'timeout')
  // `acceptMessage` goes on only now. It notes the message as unfinished and adds it to the chat,
  // finds that the claimed turn is no longer the current one and takes the note back.
  goOn()
  await sent
  const said = managed.messages.find(({ content }) => content === 'Drop table x')!
  expect(unfinished.isNoted(managed, said.id)).toBe(false)
  vi.restoreAllMocks()
})

test('an empty chat has nothing to sum up, and says no more than that', async () => {
  const { manager } = server
  const managed = await open()
  await manager.sendMessage(managed.id, '/compact')
  await isOver()
  // Neither 'Fine.' nor 'A title', so the answer doesn't come from the model.
  expect(textsOf(managed)).toEqual(['user: /compact', 'assistant: There is nothing to sum up yet.'])
})

test('a plan is answered once, whoever was quicker, and another plan by nobody who saw the first', async () => {
  const { manager } = server
  const managed = await open()
  await manager.sendMessage(managed.id, 'Plan')
  await isOver()
  // Puts a plan into the chat as if the agent had submitted it, without a turn that would have to
  // be handed over.
  const submit = (id: string) =>
    managed.messages.push({ id, role: 'plan', content: '', planPath: '/plan.md', timestamp: Date.now() })
  const approve = (planId: string, text = 'Go') =>
    manager.deliverMessage(managed.id, text, { options: { planId }, eventClientId: 'window' })
  const early = { id: 'early', role: 'user', content: 'Said before the plan', isQueued: true } as const
  managed.messages.push({ ...early, timestamp: Date.now() - 1 })
  // The message has to stand in both places, in the chat as queued and in the queue that gives it
  // a turn.
  managed.messageQueue.push({ message: early.content, messageId: early.id })
  submit('plan-1')
  // Two of the three are refused, and `allSettled` keeps that from failing the test. 'Go, slowly'
  // is first in the chain of acceptances, and `checkPlanIsOpen` then finds the plan answered when
  // the others come.
  await Promise.allSettled([
    approve('plan-1', 'Go, slowly'),
    approve('plan-1'),
    manager.acceptPlan(managed.id),
  ])
  await isOver()
  await expect(manager.setPendingPlanExecution(managed.id, '/plan.md')).rejects.toThrow('answer')
  submit('plan-2')
  await manager.setGlobalPermissionMode('safe')
  await expect(approve('plan-1')).rejects.toThrow('answer')
  const compactFirst = manager.setPendingPlanExecution(managed.id, '/plan.md', '', 'window', 'plan-1')
  await expect(compactFirst).rejects.toThrow('answer')
  // The refusals came before `leavePlanMode`, so an answer to the old plan hasn't opened the way
  // for the new one.
  expect(managed.permissionMode).toBe('safe')
  // The approval has a `planId` and so goes ahead of the message that waited already. That one
  // gets its turn afterwards.
  expect(textsOf(managed).filter((text) => text.startsWith('user'))).toEqual([
    'user: Plan',
    'user: Go, slowly',
    'user: Said before the plan',
  ])
  // It may forbid what the plan does.
  expect(asked().at(-2)).toMatch(/Go, slowly.*Said before the plan/)
  await approve('plan-2')
  // Other chats, whose agents may be at work, stay in Plan mode.
  expect([managed.permissionMode, manager.context.globalPermissionMode]).toEqual(['allow-all', 'safe'])
  // The approval put this one chat into 'allow-all'. A mode that is picked globally later applies
  // to it again.
  await manager.setGlobalPermissionMode('ask')
  expect(managed.permissionMode).toBe('ask')
  await isOver()
})

test('a stop drops the plan that waits for the compaction, and gives back what was typed beside it', async () => {
  const { manager } = server
  const managed = await open()
  await manager.sendMessage(managed.id, 'Plan')
  await isOver()
  managed.messages.push({ id: 'plan', role: 'plan', content: '', timestamp: Date.now() })
  await manager.setGlobalPermissionMode('safe')
  await manager.setPendingPlanExecution(managed.id, '/plan.md', 'but slowly')
  expect(managed.permissionMode).toBe('allow-all')
  // Goes to the endpoint itself, because the compaction asks without tools and would never take
  // from `answers`. When this list is empty, the request has arrived and the stop falls into a
  // compaction that is under way.
  server.model.answers.push({ text: Array<string>(100).fill('on '), pieceDelay: 50 })
  void manager.sendMessage(managed.id, '/compact')
  await vi.waitFor(() => expect(server.model.answers).toEqual([]))
  await manager.cancelProcessing(managed.id)
  await isOver()
  // No window is open that could take it back.
  expect(getSessionDraft(managed.id)).toMatchObject({ text: 'but slowly' })
  expect(await manager.getPendingPlanExecution(managed.id)).toBeNull()
  // Nothing of it was carried out, and what the user says next may be something else.
  expect(managed.permissionMode).toBe('safe')
  // The stop dropped the intention to go on after the compaction, but not the plan, which can
  // still be accepted.
  await manager.acceptPlan(managed.id)
  expect(managed.permissionMode).toBe('allow-all')
  await manager.setGlobalPermissionMode('ask')
  expect(managed.permissionMode).toBe('ask')
  await isOver()
})

test('an approval that a stop gives back can be given again', async () => {
  const { manager } = server
  const managed = await open()
  await manager.sendMessage(managed.id, 'Plan')
  await isOver()
  managed.messages.push({ id: 'plan', role: 'plan', content: '', timestamp: Date.now() })
  server.model.answers.push({ text: Array<string>(100).fill('on '), pieceDelay: 50 })
  void manager.sendMessage(managed.id, '/compact')
  await vi.waitFor(() => expect(server.model.answers).toEqual([]))
  // Given while the compaction runs, so the approval waits in the queue and the stop hands it back
  // unread. If the plan counted as answered from then on, the second `acceptPlan` would be
  // refused.
  await manager.acceptPlan(managed.id)
  await manager.cancelProcessing(managed.id)
  await isOver()
  server.events.length = 0
  await manager.acceptPlan(managed.id)
  await isOver()
  expect(textsOf(managed).slice(-2)).toEqual(['user: Plan approved, please execute.', 'assistant: Fine.'])
})

test('a plan that waits for a compaction goes on when that succeeds at the second try', async () => {
  const { manager, model } = server
  const managed = await open()
  await manager.sendMessage(managed.id, 'Plan')
  await isOver()
  managed.messages.push({
    id: 'plan',
    role: 'plan',
    content: '',
    planPath: '/plan.md',
    timestamp: Date.now(),
  })
  await manager.setPendingPlanExecution(managed.id, '/plan.md')
  // Fails the compaction once. The waiting plan has to outlast that, and the retry below then
  // succeeds.
  model.answers.push({ status: 500 })
  await manager.sendMessage(managed.id, '/compact')
  await isOver()
  expect(tell('typed_error')).toHaveLength(1)
  await manager.retryMessage(managed.id, managed.messages.findLast(({ role }) => role === 'user')!.id)
  await isOver()
  const sender = await open()
  // Comes from the agent of another session. Words of the user would drop the waiting plan, as
  // `acceptMessage` replaces it for anything but `/compact` and messages from agents.
  await sendDadudMessage(manager.context, sender, managed.id, 'My part is done')
  await isOver()
  await vi.waitFor(async () =>
    expect(await manager.getPendingPlanExecution(managed.id)).toMatchObject({ awaitingCompaction: false }),
  )
  // As from a chat on a messenger.
  expect(await manager.markPendingPlanExecutionDispatched(managed.id)).toBe(true)
  await manager.acceptPlan(managed.id)
  await isOver()
  // The summary says too little of it: with the first message since then, the agent hears where it stands.
  expect(JSON.stringify(model.requests.at(-1)!.messages)).toContain('/plan.md')
})

test('a mode that is picked for a compaction ends when its plan is accepted again', async () => {
  const { manager } = server
  const managed = await open()
  await manager.sendMessage(managed.id, 'Plan')
  await isOver()
  managed.messages.push({ id: 'plan', role: 'plan', content: '', timestamp: Date.now() })
  const compactFirst = () => manager.setPendingPlanExecution(managed.id, '/plan.md')
  const goOn = () =>
    manager.deliverMessage(managed.id, 'Go', { options: { planId: 'plan' }, eventClientId: 'window' })
  // Accepts the same plan three times, twice with a compaction first and then for good, and picks
  // 'safe' anew before each. The earlier acceptance must not make the next one keep the mode
  // picked in between.
  for (const accept of [compactFirst, compactFirst, goOn]) {
    await manager.setGlobalPermissionMode('safe')
    await accept()
    expect(managed.permissionMode).toBe('allow-all')
  }
  // Puts back what the loop changed for the whole server, so that later tests don't begin in
  // 'safe'.
  await manager.setGlobalPermissionMode('ask')
  await isOver()
})

test('another message takes the place of a plan whose compaction failed, and gives back what was typed beside it', async () => {
  const { manager, model } = server
  const managed = await open()
  await manager.sendMessage(managed.id, 'Plan')
  await isOver()
  managed.messages.push({ id: 'plan', role: 'plan', content: '', timestamp: Date.now() })
  await manager.setGlobalPermissionMode('safe')
  await manager.setPendingPlanExecution(managed.id, '/plan.md', 'but slowly')
  model.answers.push({ status: 500 })
  await manager.sendMessage(managed.id, '/compact')
  await isOver()
  // The failed compaction carried out nothing of the plan, so the freedom given for it is
  // withdrawn.
  expect(managed.permissionMode).toBe('safe')
  await manager.sendMessage(managed.id, 'What was that?')
  await isOver()
  // What was typed beside the plan isn't lost with it: no window is there to take the text back,
  // so it becomes a draft.
  expect(getSessionDraft(managed.id)).toMatchObject({ text: 'but slowly' })
  expect(await manager.getPendingPlanExecution(managed.id)).toBeNull()
  expect(managed.permissionMode).toBe('safe')
  await manager.setGlobalPermissionMode('ask')
})

// After the first 401, `runTurn` closes the agent and plays the same message again with a new one.
// `authRetry` is 'done' by then, so a second 401 is shown as an error and not tried once more.
test.each([
  { refusals: 1, shown: ['user: Hello', 'assistant: Fine.'] },
  { refusals: 2, shown: ['user: Hello', expect.stringMatching(/^error: .*401/)] },
])('a refused key is read afresh once ($refusals refusals)', async ({ refusals, shown }) => {
  const managed = await open()
  for (let n = 0; n < refusals; n++) answers.push({ status: 401, text: 'Authentication failed' })
  await server.manager.sendMessage(managed.id, 'Hello')
  await isOver()
  expect(textsOf(managed)).toEqual(shown)
  // The second attempt belongs to the same turn for whoever watches: the message isn't shown
  // again, and no end is told between the two.
  expect(tell('complete')).toHaveLength(1)
  expect(tell('user_message')).toHaveLength(1)
})

test('a key that is refused after a tool has run does not make it run again', async () => {
  const managed = await open()
  const command = { command: 'echo once', description: 'Write' }
  answers.push({ toolCalls: [{ name: 'run_shell_command', arguments: command }] })
  answers.push({ status: 401, text: 'Authentication failed' })
  await server.manager.sendMessage(managed.id, 'Hello')
  await isOver()
  // One tool message and then the error. Playing the message again, as in the test before, would
  // run the command twice.
  expect(managed.messages.map(({ role }) => role)).toEqual(['user', 'tool', 'error'])
  expect(tell('typed_error')).toMatchObject([{ error: { code: 'invalid_api_key' } }])
})

test('a turn without a word is explained by what the API refused', async () => {
  const managed = await open()
  const folder = server.manager.getSessionPath(managed.id)!
  const message = 'messages.1: image exceeds 5 MB maximum'
  writeFileSync(
    join(folder, 'api-error.json'),
    JSON.stringify({ timestamp: Date.now(), status: 400, message }),
  )
  // An answer without text or tool call. The turn completes without failing, and the reason has to
  // come from the file in the session's folder.
  answers.push({})
  await server.manager.sendMessage(managed.id, 'Look at this')
  await isOver()
  expect(tell('typed_error')).toMatchObject([{ error: { code: 'image_too_large', canRetry: false } }])
  // Nobody was there to see it.
  expect(managed.hasUnread).toBe(true)

  // Reasoning alone is no answer either, but this time trying again may help.
  answers.push({ reasoning: 'Hm.' })
  await server.manager.sendMessage(managed.id, 'And now?')
  await isOver()
  expect(tell('typed_error').at(-1)).toMatchObject({ error: { canRetry: true } })
})

test('the agent is told of a chart that nobody can see, without a message of the user', async () => {
  const managed = await open()
  answers.push({ text: ['```chart\n{broken}\n```'] }, { text: 'Mended.' })
  await server.manager.sendMessage(managed.id, 'Draw')
  // No call of this test starts the second turn, so its text is awaited first and its end after
  // that.
  await vi.waitFor(() => expect(textsOf(managed).at(-1)).toBe('assistant: Mended.'))
  await isOver()
  expect(asked().at(-1)).toContain('<chart_render_error>')
  // The report about the chart must not look like something the user said, so 'Draw' remains the
  // only visible message of that role.
  expect(managed.messages.filter(({ role, isHidden }) => role === 'user' && !isHidden)).toHaveLength(1)
})
