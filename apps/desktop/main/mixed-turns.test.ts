/*
 * Plays a seeded mix of user actions against a real server with a scripted model, and checks that
 * sessions come to rest with their messages intact. Two clients send overlapping calls while the
 * model answers, fails or has tools run, and halfway through the server is killed and started
 * again. Events, edits and deletions are noted in shared lists as they happen. At the end these
 * are compared with the stored sessions and with the requests that the model received.
 */
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import type { SessionEvent } from '@lumet/shared/protocol/session-events'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { setTimeout as sleep } from 'node:timers/promises'
import { beforeAll, expect, onTestFailed, test, vi } from 'vitest'
import type { ModelEndpoint, ScriptedAnswer } from '../../../tests/model-endpoint/model-endpoint'
import { createWorkspace, startServerWithEngine, type Running } from '../../../tests/running-server'
import type { RunningServer } from '../../../tests/server-program'

/** Another number plays another mix; MIX_STEPS makes it longer. */
const SEED = Number(process.env.MIX_SEED ?? 1)
/**
 * The restart falls on the step at half this number, which is step 12 of 24.
 */
const STEPS = Number(process.env.MIX_STEPS ?? 24)

const WAIT = { timeout: 30_000, interval: 100 }

let model: ModelEndpoint
let server: RunningServer
let restart: Running['restart']
let windows: ReturnType<typeof createNodeRpcClient>[] = []
let workspaceId: string
/**
 * Filled by the first window, except for interruptions, which are taken from both. It is kept
 * across the restart, so it covers the whole run.
 */
const events: SessionEvent[] = []
/** What messages were changed into; nothing when nobody can tell whether they were. */
const edits = new Map<string, string | undefined>()

/** What was said in branches that are gone. */
const deleted: string[] = []

/**
 * Seed 1 gives 1103527590, which is about 0.51 of the modulus, so the first pick between two items
 * takes the second. The model's answers and the permission replies draw from the same state, so
 * their timing also decides which draw goes where.
 */
let state = SEED
const random = () => (state = (state * 1103515245 + 12345) % 2147483648) / 2147483648
const pick = <T>(items: readonly T[]): T => items[Math.floor(random() * items.length)]!
/**
 * Picks a window anew for each call, so that one session is driven from both.
 */
const invoke = <Result>(channel: string, ...args: unknown[]) =>
  pick(windows).invoke(channel, ...args) as Promise<Result>

const run = (command: string): ScriptedAnswer => ({
  toolCalls: [{ name: 'run_shell_command', arguments: { command, description: 'Work' } }],
})
const ANSWERS: ScriptedAnswer[] = [
  { text: 'Quick.' },
  { text: 'Quick again.' },
  { text: ['Slow ', 'and ', 'slower'], pieceDelay: 50 },
  run('sleep 0.05; echo done'),
  run('echo "the engine dies"; kill -9 $PPID'),
  { status: 500, text: 'The endpoint is down' },
  { text: 'Half an', breakOff: true },
  { status: 400, text: 'The context window is full' },
  {},
]

beforeAll(async () => {
  // Requests without tools get a title. After a tool result the answer is plain text, which ends
  // the turn; a random answer there could call tools again and again.
  const fallback = ({ messages, tools }: { messages: { role: string }[]; tools?: unknown[] }) => {
    if (!tools) return { text: 'A title' }
    return messages.at(-1)?.role === 'tool' ? { text: 'The tool is done.' } : pick(ANSWERS)
  }
  const running = await startServerWithEngine({ fallback, models: ['scripted-model', 'other-model'] })
  ;({ server, restart, model } = running)
  workspaceId = await createWorkspace(server, 'Mix')
  await openWindows()
  // Vitest runs the returned function after the tests.
  return async () => {
    await stop()
    await running.end()
  }
})

async function openWindows(): Promise<void> {
  const { url, token } = server
  windows = [0, 1].map((index) => {
    const client = createNodeRpcClient(url, { token, workspaceId })
    client.on('session:event', (given) => {
      const event = given as SessionEvent
      // What waited goes back to the window that pressed Stop, and all else to both.
      if (index === 0 || event.type === 'interrupted') events.push(event)
      // Both windows answer, each as it likes.
      if (event.type !== 'permission_request') return
      // About seven in ten replies are true. Both windows answer the same request and the server
      // may die in between, so a rejected call is ignored; left unhandled, it would fail the run.
      const answer = [event.sessionId, event.request.requestId, random() < 0.7, false]
      client.invoke('sessions:respondToPermission', ...answer).catch(() => {})
    })
    return client
  })
  // A window is told of nothing before it is connected.
  await Promise.all(windows.map((client) => client.invoke('sessions:getUnreadSummary')))
}

/** As a power cut does. */
async function stop(): Promise<void> {
  await server.end('SIGKILL')
  for (const client of windows) client.destroy()
}

const listSessions = () => invoke<Session[]>('sessions:getForWorkspace', workspaceId)

const command = (id: string, command: object) => invoke('sessions:command', id, command)
const readMessages = async (id: string) => (await invoke<Session>('sessions:getMessages', id)).messages
/**
 * Skips messages that still wait in the queue, so that retry and edit act on one that had its
 * turn.
 */
const getLastSaid = async (id: string) =>
  (await readMessages(id)).findLast(({ role, isQueued }) => role === 'user' && !isQueued)!

/** What users do beside writing and stopping. */
const OTHER_ACTIONS: ((id: string, step: number) => Promise<unknown>)[] = [
  (id) => invoke('sessions:sendMessage', id, '/compact'),
  (id) => command(id, { type: 'setPermissionMode', mode: pick(['safe', 'ask', 'allow-all']) }),
  (id) => invoke('session:setModel', id, workspaceId, pick(['scripted-model', 'other-model'])),
  async (id) => command(id, { type: 'retryMessage', messageId: (await getLastSaid(id)).id }),
  async (id, step) => {
    const { id: messageId, content: old } = await getLastSaid(id)
    // Matches only texts as they were sent, such as 'Text 5.', and not 'Text 9, edited.', so each
    // text is edited at most once.
    if (!/^Text \d+\.$/.test(old) || edits.has(old)) return
    const content = `Text ${step}, edited.`
    // Set before the call, because the server may die before it answers. If step 9 edits 'Text
    // 5.', the entry stays undefined until the call succeeds and then becomes 'Text 9, edited.'.
    edits.set(old, undefined)
    await command(id, { type: 'updateMessageContent', messageId, content })
    edits.set(old, content)
  },
  async (id, step) => {
    // Before the first answer there is no such message, and the next line then throws. The test
    // ignores that, and the step does nothing.
    const last = (await readMessages(id)).findLast(({ role }) => role === 'assistant')!
    const from = { name: 'Branch', branchFromSessionId: id, branchFromMessageId: last.id }
    const branch = await invoke<Session>('sessions:create', workspaceId, from)
    await invoke('sessions:sendMessage', branch.id, `Branch ${step}.`)
  },
  (id) => command(id, { type: pick(['archive', 'unarchive']) }),
  async () => {
    const { id } = (await listSessions()).find(({ name }) => name === 'Branch')!
    const said = (await readMessages(id)).findLast(({ content }) => /^Branch \d/.test(content))!
    await invoke('sessions:delete', id)
    // Noted only once the deletion has succeeded, so a deletion cut short by the restart is not
    // held against the server.
    deleted.push(said.content)
  },
]

/** The session may go by another id after a restart. */
async function load(name: string): Promise<Session> {
  // A branch can hold the opening text of its parent, so it would be found as a second match.
  const sessions = (await listSessions()).filter((session) => session.name !== 'Branch')
  const all = await Promise.all(sessions.map(({ id }) => invoke<Session>('sessions:getMessages', id)))
  const found = all.filter(({ messages }) => messages.some(({ content }) => content === `Begin ${name}`))
  expect(found).toHaveLength(1)
  return found[0]!
}

test(`whatever happens at the same time, no session hangs and no message is lost or sent twice (mix ${SEED})`, async () => {
  onTestFailed(() => console.log(server.output()))
  const names = ['one', 'two']
  const ids = new Map<string, string>()
  const sent = new Map(names.map((name) => [name, [] as string[]]))
  for (const name of names) {
    const { id } = await invoke<Session>('sessions:create', workspaceId, { name })
    ids.set(name, id)
    await invoke('sessions:sendMessage', id, `Begin ${name}`)
    // Both sessions must hold their opening text before the mix starts, since that is how they are
    // found again after the restart.
    await vi.waitFor(() => expect(getSeenTexts()).toContain(`Begin ${name}`), WAIT)
  }
  for (let step = 1; step <= STEPS; step++) {
    const name = pick(names)
    // Here everything is awaited, so that the following steps use connected windows and current
    // ids.
    if (step === Math.floor(STEPS / 2)) {
      await stop()
      server = await restart()
      await openWindows()
      for (const each of names) ids.set(each, (await load(each)).id)
    } else if (random() < 0.25) {
      // Actions are not awaited, which lets them overlap with later steps and with the restart.
      // One that does not fit the moment may fail. Of the ordinary steps a quarter come here,
      // about 52 in 100 send a text and the remaining 22 or so cancel.
      pick(OTHER_ACTIONS)(ids.get(name)!, step).catch(() => {})
    } else if (random() < 0.7) {
      // Noted before the outcome is known; the final check leaves out texts that no event has
      // confirmed.
      sent.get(name)!.push(`Text ${step}.`)
      invoke('sessions:sendMessage', ids.get(name), `Text ${step}.`).catch(() => {})
    } else {
      invoke('sessions:cancel', ids.get(name), random() < 0.3).catch(() => {})
    }
    await sleep(random() * 80)
  }

  // A session that hangs would stay in this list until the wait runs out.
  await vi.waitFor(
    async () => expect((await listSessions()).filter(({ isProcessing }) => isProcessing)).toEqual([]),
    WAIT,
  )
  const left = await Promise.all((await listSessions()).map(({ id }) => readMessages(id)))
  expect(left.flat().filter(({ content }) => deleted.includes(content))).toEqual([])
  // Clients may hear of a stop a little later.
  await vi.waitFor(() => checkMessages(sent), { ...WAIT, timeout: 10_000 })
})

function getSeenTexts(): string[] {
  return events.flatMap((event) => (event.type === 'user_message' ? [event.message.content] : []))
}

/**
 * Throws while something does not fit yet, and the caller repeats it until it passes or time runs
 * out.
 */
async function checkMessages(sent: Map<string, string[]>): Promise<void> {
  const seen = getSeenTexts()
  const returned = events.flatMap((event) =>
    event.type === 'interrupted' ? (event.queuedMessages ?? []) : [],
  )
  // A branch begins with what its parent has said.
  const requests = model.requests
    .map(({ messages }) => JSON.stringify(messages))
    .filter((text) => !text.includes('<branch_seed_context>'))
  const count = (texts: string[], text: string) => texts.filter((each) => each === text).length
  for (const [name, texts] of sent) {
    const { messages } = await load(name)
    expect(messages.filter(({ toolStatus }) => toolStatus === 'executing')).toEqual([])
    const shown = messages.map(({ content }) => content)
    // A text that the server never announced may have been lost with the connection, so nothing is
    // asked of it.
    for (const text of texts.filter((each) => seen.includes(each))) {
      if (edits.has(text)) {
        const isEdited = shown.includes(edits.get(text) ?? '')
        // The old and the new text together may appear once: both at the same time would mean that
        // the edit made a copy. The new one is required only when the edit is known to have
        // succeeded.
        expect(count(shown, text) + Number(isEdited), text).toBeLessThanOrEqual(1)
        if (edits.get(text)) expect(isEdited, text).toBe(true)
        continue
      }
      // When the server dies just after it gave a text back, the text also stays where it was, but is never sent.
      const isReturned = returned.includes(text)
      expect(count(shown, text), text).toBeLessThanOrEqual(1)
      expect(isReturned || shown.includes(text), text).toBe(true)
      // Counts the text within each single request, since later requests repeat the history and a
      // sum over them would prove nothing. The full stop keeps 'Text 1.' from being found in 'Text
      // 12.'.
      const readings = requests.map((request) => request.split(text).length - 1)
      expect(Math.max(0, ...readings), text).toBeLessThanOrEqual(isReturned ? 0 : 1)
    }
  }
}
