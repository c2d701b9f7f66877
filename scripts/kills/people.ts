/*
 * Plays several people who use one server at the same time, and checks that what it acknowledged
 * is still there and not doubled. settle prepares the workspace, the automation and the phone
 * once; after that come rounds of work, ended by stop or a lost connection, with a check between
 * some of them but not during one. The acts note in the ledger and in a few sets what they try or
 * had confirmed, and check compares these notes with what a new client reads. The notes outlive
 * each connection, so a message cut off in one round can be sent again in a later one.
 */
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import type { MessagingBinding } from '@lumet/shared/protocol/messaging-types'
import type { SessionEvent } from '@lumet/shared/protocol/session-events'
import { isConnectionLoss } from '@lumet/shared/protocol/connection-state'
import type { StoredAttachment } from '@lumet/shared/sessions/message-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import type { SessionBundle } from '@lumet/shared/sessions/session-types'
import { writeFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { RunningServer } from '../../tests/server-program'
import type { TelegramServer } from '../../tests/telegram-server'
import type { Random } from '../random'
import { Composers } from './composers'
import { Ledger, type Said } from './ledger'

/**
 * So many chats are worked on at once. The ledger can hold more: a full chat is deleted only half
 * of the time, and branches are added to it.
 */
const CHATS = 4
/**
 * Marks in the text itself that a message has an attachment. A message sent again gets its file
 * again because of it, and findLostFiles expects exactly one file wherever it occurs.
 */
const WITH_FILE = ' with a file'
/** A chat that grows for ever would make each start slower. */
const MESSAGES_PER_CHAT = 25
export const MODELS = ['scripted-model', 'other-model']
const AUTOMATION = 'Watcher'
export const BOT_TOKEN = '1:token'
const CHAT_FIELDS = [
  'name',
  'labels',
  'isFlagged',
  'isArchived',
  'sessionStatus',
  'thinkingLevel',
  'model',
] as const
/**
 * Each is a channel and its arguments, parted by spaces, and as a whole also the key in the
 * ledger. Thus 'drafts:get someone' is read by calling drafts:get with 'someone'. The keys in
 * changeSettings have to be the same.
 */
const SETTINGS = [
  'input:getSpellCheck',
  'appearance:getPetSize',
  'drafts:get someone',
  'settings:getGlobalPermissionMode',
]
const QUIET_TIMEOUT_MS = 60_000

type Client = ReturnType<typeof createNodeRpcClient>

const listSaid = (messages: Session['messages']): string[] =>
  messages.flatMap(({ role, content }) => (role === 'user' ? content : []))

/** They chat, change things and import sessions, all at the same time, and send again what a cut left unanswered. */
export class People {
  private readonly composers = new Composers()
  /**
   * A text that a stop gave back to the composer counts as a place where the message still is, so
   * it is neither lost there nor allowed to stand in the chat as well.
   */
  private readonly ledger = new Ledger((text) => this.composers.has(text))
  private readonly chats: string[] = []
  private readonly imported = new Map<string, string>()
  /**
   * Names of imported copies whose deletion was confirmed, not ids of chats.
   */
  private readonly deleted = new Set<string>()
  /** What was said in chats that are deleted. */
  private readonly forgotten = new Set<string>()
  /** Sessions of the automation that were looked at. */
  private readonly runs = new Set<string>()
  /** What a branch has of its parent. */
  private readonly branches = new Map<string, string[]>()
  /** Messages that were there at an earlier check. */
  private readonly settled = new Set<string>()
  /** What was written to the session that a chat on a phone is bound to. */
  private readonly phoned: string[] = []
  /**
   * One exported chat, fetched once and then used for each import. check measures the copies by
   * it.
   */
  private bundle: SessionBundle | undefined
  private workspaceId = ''
  private isWorking = false
  /**
   * Shared by messages, files, names and drafts, so that no two messages have the same text. The
   * checks find messages by their text and rely on this.
   */
  private number = 0

  constructor(
    private readonly random: Random,
    private readonly problems: string[],
    private readonly telegram: TelegramServer,
  ) {}

  /** What stays wrong is found again by each check. */
  private report(...found: string[]): void {
    // The array belongs to the caller, who reads its length to see what a check added, so it is
    // extended in place.
    for (const problem of found) if (!this.problems.includes(problem)) this.problems.push(problem)
  }

  get count(): number {
    return this.ledger.said.size
  }

  /**
   * Has to run once before work and check, which need the workspace id. The visitor connects
   * without one, as the workspace is only created here.
   */
  async settle(server: RunningServer): Promise<void> {
    const visitor = createNodeRpcClient(server.url, { token: server.token })
    await visitor.invoke('onboarding:deferSetup')
    const { id } = (await visitor.invoke('server:createWorkspace', 'Sales')) as { id: string }
    visitor.destroy()
    this.workspaceId = id
    const action = { type: 'prompt', prompt: 'Look at the flagged chat' }
    const automation = { id: 'watch', name: AUTOMATION, matcher: 'true', actions: [action] }
    const file = join(homedir(), '.lumet-dadud/workspaces/sales/automations.json')
    // Written after the workspace was created, into that workspace's folder. changeChat flags and
    // unflags chats, and checkRuns looks for the sessions that bear the automation's name.
    writeFileSync(file, JSON.stringify({ version: 2, automations: { FlagChange: [automation] } }))
    await this.pairPhone(server)
  }

  private async pairPhone(server: RunningServer): Promise<void> {
    const client = this.connect(server)
    await client.invoke('messaging:saveTelegram', BOT_TOKEN)
    // This session stays out of the ledger, so none of the acts on chats edits or deletes it.
    // Later it is found through its binding.
    const { id } = (await client.invoke('sessions:create', this.workspaceId, {})) as Session
    const { code } = (await client.invoke('messaging:generateCode', id, 'telegram')) as { code: string }
    this.telegram.write({ text: `/pair ${code}` })
    // The code goes by way of the Telegram server, so the binding appears some time after write.
    // This waits for it without a time limit.
    while (!(await this.findPhonedId(client))) await sleep(50)
    client.destroy()
  }

  private async findPhonedId(client: Client): Promise<string | undefined> {
    const [binding] = (await client.invoke('messaging:getBindings')) as MessagingBinding[]
    return binding?.sessionId
  }

  private connect({ url, token }: RunningServer): Client {
    const client = createNodeRpcClient(url, { token, workspaceId: this.workspaceId })
    const invoke = client.invoke.bind(client)
    client.invoke = async (channel, ...args) => {
      try {
        return await invoke(channel, ...args)
      } catch (error) {
        // Says in a report which call failed. The same error object is thrown on, so the callers
        // can still tell a lost connection from a refusal.
        if (error instanceof Error) error.message = `${channel}: ${error.message}`
        throw error
      }
    }
    client.on('session:event', (given) => {
      const event = given as SessionEvent
      this.composers.hear(client, event)
      if (event.type !== 'permission_request') return
      // The answer is true in seven of ten cases. A failure is dropped, because the server may be
      // killed before the answer reaches it.
      const answer = [event.sessionId, event.request.requestId, this.random.chance(0.7), false]
      client.invoke('sessions:respondToPermission', ...answer).catch(() => {})
    })
    // Texts given back over an earlier connection are stored again on this one, since the first
    // attempt to store them may have been cut off.
    this.composers.saveAll(client)
    return client
  }

  stop(): void {
    this.isWorking = false
  }

  /** Until the server is gone, or somebody says stop. */
  async work(server: RunningServer): Promise<void> {
    // Set before the first await, so a stop() that the caller makes after calling work can't be
    // overwritten.
    this.isWorking = true
    const client = this.connect(server)
    // Each place has its own loop, so the acts on one chat follow one another while the chats run
    // side by side. The ledger needs this, as it takes one change of a value at a time.
    const places = Array.from({ length: CHATS }, (_, place) => () => this.chat(client, place))
    await Promise.all(
      [...places, () => this.changeSettings(client), () => this.import(client), () => this.phone()].map(
        (act) => this.repeat(act),
      ),
    )
    client.destroy()
  }

  private async repeat(act: () => Promise<void>): Promise<void> {
    // stop() is noticed between two acts: one that is under way still runs to its end.
    while (this.isWorking) {
      try {
        await act()
      } catch (error) {
        // Each server has a token of its own.
        if (isConnectionLoss(error) || String(error).includes('Invalid token')) return
        // The engine was killed, and whoever asked knows that nothing is certain.
        if (String(error).includes('Orvan ACP process exited')) continue
        // Any other refusal is a finding. It also ends this loop until the next call of work,
        // while the other loops go on.
        this.report(`Refused: ${String(error)}`)
        return
      }
      await sleep(this.random.between(0, 200))
    }
  }

  private async chat(client: Client, place: number): Promise<void> {
    const { ledger, random } = this
    const id = this.chats[place]
    const said = id && ledger.said.get(id)
    // A place without a chat, or with a full or deleted one, gets a new chat, and that is the
    // whole act. If creating fails after a deletion, the ledger no longer knows the old id, so the
    // next act creates one.
    if (!said || said.length >= MESSAGES_PER_CHAT) {
      if (said && random.chance(0.5)) await this.delete(client, id)
      const created = (await client.invoke('sessions:create', this.workspaceId, {})) as Session
      ledger.said.set(created.id, [])
      this.chats[place] = created.id
      return
    }
    // Half of the acts say something, a fifth (0.5 × 0.4) change what was said, and the remaining
    // three in ten change the chat itself.
    if (random.chance(0.5)) await this.say(client, id)
    else if (random.chance(0.4)) await this.changeWhatWasSaid(client, id)
    else await this.changeChat(client, id)
  }

  private async say(client: Client, id: string): Promise<void> {
    const said = this.ledger.said.get(id)!
    // A message whose answer never came is sent again before a new one is made up, with the same
    // id and text. The server may already have it, and checkSaid reports it if it then stands
    // there twice. A stopped one is not sent again.
    let message = said.find(({ isAcknowledged, isStopped }) => !isAcknowledged && !isStopped)
    if (!message) {
      const number = ++this.number
      const text = this.random.chance(0.08)
        ? `/compact Number ${number}.`
        : `Message ${number}${this.random.chance(0.2) ? WITH_FILE : ''}.`
      message = { id: `message-${number}`, texts: [text], isAcknowledged: false }
      // Noted before it is sent, so that a message cut off on its way is known to the next round.
      said.push(message)
    }
    const { texts, id: optimisticMessageId } = message
    const files = texts[0]!.includes(WITH_FILE) ? [await this.storeFile(client, id)] : undefined
    await this.ledger.say(message, () =>
      client.invoke('sessions:sendMessage', id, texts[0], files, files, { optimisticMessageId }),
    )
  }

  private async storeFile(client: Client, id: string): Promise<StoredAttachment & { path: string }> {
    const name = `file-${++this.number}.txt`
    // The file contains its own name, so findLostFiles can check the content without any further
    // record.
    const base64 = Buffer.from(name).toString('base64')
    const file = { type: 'text', name, path: name, mimeType: 'text/plain', size: name.length, base64 }
    const stored = (await client.invoke('file:storeAttachment', id, file)) as StoredAttachment
    return { ...stored, path: name }
  }

  private async phone(): Promise<void> {
    if (!this.random.chance(0.1)) return
    const text = `Phoned ${++this.number}.`
    // Nothing acknowledges a phoned text to this class. It is noted at once, and check expects it
    // exactly once.
    this.phoned.push(text)
    this.telegram.write({ text })
  }

  /** The server refuses some of it, such as a change while the agent works. */
  private async changeWhatWasSaid(client: Client, id: string): Promise<void> {
    const { ledger, random } = this
    const said = ledger.said.get(id)!
    const { messages } = (await client.invoke('sessions:getMessages', id)) as Session
    const last = messages.findLast(({ role, isQueued }) => role === 'user' && !isQueued)
    // Compared with the first text only. If an edit was cut off, texts holds the old and the new
    // words; should the chat show the new ones, nothing matches and the message is left alone.
    const message = said.find(({ texts, isAcknowledged }) => isAcknowledged && texts[0] === last?.content)
    if (!last || !message) return
    const command = (fields: object) => client.invoke('sessions:command', id, fields)
    const messageId = last.id
    try {
      const what = random.pick(['edit', 'edit', 'retry', 'branch', 'stop', 'stop'] as const)
      if (what === 'edit') {
        const content = `Message ${++this.number}, edited.`
        await ledger.edit(message, content, () =>
          command({ type: 'updateMessageContent', messageId, content }),
        )
      } else if (what === 'retry') {
        await command({ type: 'retryMessage', messageId })
      } else if (what === 'branch') {
        await this.branch(client, id, messages)
      } else {
        // Marked before the request, since the stop may take effect even if its answer is lost.
        // Messages that an earlier check has seen in the chat stay unmarked.
        for (const each of said) each.isStopped ||= !this.settled.has(each.texts[0]!)
        await client.invoke('sessions:cancel', id, false)
      }
    } catch (error) {
      // A refusal is allowed here, and ledger.edit has already put the old texts back. A lost
      // connection has to reach repeat, which ends the loop.
      if (isConnectionLoss(error)) throw error
    }
  }

  private async branch(client: Client, id: string, messages: Session['messages']): Promise<void> {
    const end = messages.findLastIndex(({ role, isIntermediate }) => role === 'assistant' && !isIntermediate)
    if (end < 0) return
    const from = { branchFromSessionId: id, branchFromMessageId: messages[end]!.id }
    const name = `Branch ${++this.number}`
    const branch = (await client.invoke('sessions:create', this.workspaceId, { name, ...from })) as Session
    // Stops short of the answer at which the branch is made and leaves out what was still queued.
    // These texts are checked apart from the ledger, which gets an empty list for the branch's own
    // messages.
    this.branches.set(branch.id, listSaid(messages.slice(0, end).filter(({ isQueued }) => !isQueued)))
    this.ledger.said.set(branch.id, [])
    await this.say(client, branch.id)
  }

  private async delete(client: Client, id: string): Promise<void> {
    const { ledger } = this
    const said = ledger.said.get(id)!
    // Forgotten before the request: if its answer is lost, the chat may be there or not, and
    // neither is wrong.
    ledger.forget(id)
    this.branches.delete(id)
    await client.invoke('sessions:delete', id)
    // Reached only once the deletion is confirmed. From then on, these texts turning up in a
    // listed chat is a problem, with exceptions for branches and for what was exported.
    for (const { texts } of said) for (const text of texts) this.forgotten.add(text)
  }

  private async changeChat(client: Client, id: string): Promise<void> {
    const { ledger, random } = this
    const number = ++this.number
    const command = (fields: object) => client.invoke('sessions:command', id, fields)
    const changes = {
      name: [`Name ${number}`, (name: unknown) => command({ type: 'rename', name })],
      labels: [[`label-${number}`], (labels: unknown) => command({ type: 'setLabels', labels })],
      isFlagged: [random.chance(0.5), (is: unknown) => command({ type: is ? 'flag' : 'unflag' })],
      isArchived: [random.chance(0.5), (is: unknown) => command({ type: is ? 'archive' : 'unarchive' })],
      sessionStatus: [
        random.pick(['todo', 'needs-review', 'done']),
        (state: unknown) => command({ type: 'setSessionStatus', state }),
      ],
      thinkingLevel: [
        random.pick(['off', 'low', 'medium', 'high']),
        (level: unknown) => command({ type: 'setThinkingLevel', level }),
      ],
      model: [
        random.pick(MODELS),
        (model: unknown) => client.invoke('session:setModel', id, this.workspaceId, model),
      ],
    } as const
    const field = random.pick(CHAT_FIELDS)
    const [value, apply] = changes[field]
    // The key starts with the chat's id and a space, which is how ledger.forget finds all values
    // of a chat.
    await ledger.change(`${id} ${field}`, value, () => apply(value))
  }

  private async changeSettings(client: Client): Promise<void> {
    const number = ++this.number
    const mode = this.random.pick(['ask', 'auto-edit', 'allow-all', 'safe'])
    // Each row has the key for reading, the channel that sets, its arguments, and the value that
    // reading should then give. With number 123 the pet size is 64 + 23 = 87, and it stays between
    // 64 and 113.
    const [key, channel, args, value] = this.random.pick([
      ['input:getSpellCheck', 'input:setSpellCheck', [number % 2 === 0], number % 2 === 0],
      ['appearance:getPetSize', 'appearance:setPetSize', [64 + (number % 50)], 64 + (number % 50)],
      [
        'drafts:get someone',
        'drafts:set',
        ['someone', { text: `Draft ${number}` }],
        { text: `Draft ${number}` },
      ],
      ['settings:getGlobalPermissionMode', 'settings:setGlobalPermissionMode', [mode], mode],
    ] as const)
    await this.ledger.change(key, value, () => client.invoke(channel, ...args))
  }

  private async import(client: Client): Promise<void> {
    // A Map keeps the order of insertion, so this is the oldest chat still in the ledger, or
    // undefined if there is none.
    const [source] = this.ledger.said.keys()
    if (!this.bundle) {
      // Not while it works.
      const bundle = source && (await client.invoke('sessions:export', source).catch(() => undefined))
      this.bundle = bundle as SessionBundle | undefined
      return
    }
    const name = `Imported ${++this.number}`
    // Only the copy gets the new name, and the kept bundle stays as it was. The name is how check
    // finds this import in the list.
    const header = { ...this.bundle.session.header, name }
    const bundle = { ...this.bundle, session: { ...this.bundle.session, header } }
    const { sessionId } = (await client.invoke('sessions:import', this.workspaceId, bundle, 'fork')) as {
      sessionId: string
    }
    // Not reached if the answer is lost, so an import that nobody confirmed is not checked.
    this.imported.set(name, sessionId)
    if (this.random.chance(0.3)) {
      // It may be gone though the answer was lost.
      this.imported.delete(name)
      await client.invoke('sessions:delete', sessionId)
      // Added after the confirmation: only then is it a problem if the name is still listed.
      this.deleted.add(name)
    }
    await sleep(500)
  }

  /** Once all that waits has been answered: surely after a single kill, while a message is given up after several. */
  async check(server: RunningServer, isAllAnswered: boolean): Promise<void> {
    const client = this.connect(server)
    try {
      await this.untilQuiet(client)
      const list = (await client.invoke('sessions:get')) as Session[]
      for (const id of this.ledger.said.keys()) {
        const chat = await this.readNamed(client, id)
        if (!chat) {
          this.report(`${id} is gone`)
          continue
        }
        const texts = listSaid(chat.messages)
        for (const text of this.branches.get(id) ?? [])
          if (!texts.includes(text)) this.report(`${id}: the branch lacks "${text}"`)
        this.report(...this.ledger.checkSaid(id, texts), ...(await this.findLostFiles(chat)))
        if (isAllAnswered) this.report(...this.findUnanswered(this.ledger.said.get(id)!, chat))
        // Has to come after findUnanswered, which skips settled texts: the other way round it
        // would find nothing. After several kills, messages are settled without having been looked
        // at for an answer.
        for (const { content, isQueued } of chat.messages) if (!isQueued) this.settled.add(content)
        for (const field of CHAT_FIELDS) {
          this.report(...this.ledger.check(`${id} ${field}`, chat[field]))
        }
        // A chat in which nobody said anything may be missing from the list.
        if (texts.length > 0 && !list.some((each) => each.id === chat.id)) this.report(`${id} isn't listed`)
      }
      for (const key of SETTINGS) {
        const [channel, ...args] = key.split(' ')
        this.report(...this.ledger.check(key, await client.invoke(channel!, ...args)))
      }
      for (const [name, id] of this.imported) {
        const copy = (await client.invoke('sessions:getMessages', id)) as Session | null
        const count = list.filter((each) => each.name === name).length
        // A copy that is gone gives undefined here, which equals no length, so it is reported as
        // well.
        const isWhole = copy?.messages.length === this.bundle!.session.messages.length
        if (count !== 1 || !isWhole) this.report(`${name}: ${count} times, ${copy?.messages.length} messages`)
      }
      for (const name of this.deleted) {
        if (list.some((each) => each.name === name)) this.report(`${name} is back`)
      }
      await this.checkRuns(client, list)
      const phoned = (await client.invoke('sessions:getMessages', await this.findPhonedId(client))) as Session
      for (const text of this.phoned) {
        const count = listSaid(phoned.messages).filter((each) => each === text).length
        if (count !== 1) this.report(`"${text}" is there ${count} times`)
      }
      // Each imported copy carries these texts, so they may be seen even after the chat they came
      // from was deleted.
      const exported = this.bundle?.session.messages.map(({ content }) => content) ?? []
      for (const { id, name } of list) {
        // A branch keeps what its parent had said.
        if (name?.startsWith('Branch')) continue
        const chat = (await client.invoke('sessions:getMessages', id)) as Session | null
        const back = listSaid(chat?.messages ?? []).find(
          (text) => this.forgotten.has(text) && !exported.includes(text),
        )
        if (back) this.report(`${id} with "${back}" is back`)
      }
    } finally {
      client.destroy()
    }
  }

  private async findLostFiles({ id, messages }: Session): Promise<string[]> {
    const lost: string[] = []
    for (const { content, attachments = [] } of messages) {
      if (content.includes(WITH_FILE) && attachments.length !== 1)
        lost.push(`${id}: "${content}" has ${attachments.length} files`)
      for (const { name, storedPath } of attachments) {
        // A failed read gives the error as text. It differs from the name, so a missing file is
        // reported like one with wrong content.
        const text = await readFile(storedPath, 'utf8').catch(String)
        if (text !== name) lost.push(`${id}: ${name} of "${content}" reads "${text}"`)
      }
    }
    return lost
  }

  /** The engine keeps the names, and may only be starting. */
  private async readNamed(client: Client, id: string): Promise<Session | null> {
    const end = Date.now() + QUIET_TIMEOUT_MS
    for (;;) {
      const chat = (await client.invoke('sessions:getMessages', id)) as Session | null
      // An empty name is waited out only if the ledger holds a stored name that it contradicts.
      // After the time limit the chat is returned as it is, and check reports the name.
      const isNamed = !chat || Boolean(chat.name) || this.ledger.check(`${id} name`, chat.name).length === 0
      if (isNamed || Date.now() > end) return chat
      await sleep(500)
      await client.invoke('sessions:get')
    }
  }

  /** Each run of the automation is written down once. */
  private async checkRuns(client: Client, list: Session[]): Promise<void> {
    // The newest runs not yet looked at, at most 15, which stays below the 20 that getHistory is
    // called with.
    const newest = list
      .filter(({ id, name }) => name === AUTOMATION && !this.runs.has(id))
      .sort((a, b) => b.createdAt! - a.createdAt!)
      .slice(0, 15)
    // The server looks once a second for the end of one that a kill had cut short.
    if (newest.length > 0) await sleep(1500)
    const history = (await client.invoke('automations:getHistory', this.workspaceId, 'watch', 20)) as {
      sessionId?: string
    }[]
    for (const { id } of newest) {
      // Each run is judged once, so later checks don't look for it in a history that has moved on.
      this.runs.add(id)
      const count = history.filter(({ sessionId }) => sessionId === id).length
      if (count !== 1) this.report(`The run of ${id} was written down ${count} times`)
    }
  }

  private findUnanswered(said: Said[], { id, messages }: Session): string[] {
    return messages.flatMap(({ role, content }, index) => {
      if (role !== 'user' || this.settled.has(content)) return []
      if (said.some(({ texts, isStopped }) => isStopped && texts.includes(content))) return []
      const next = messages[index + 1]?.role
      // What the agent takes in at a tool call is answered together.
      const isTakenIn =
        messages.slice(0, index).findLast((earlier) => earlier.role !== 'user')?.role === 'tool'
      // In user, user, assistant the first message counts as forgotten, since another user message
      // follows it. In tool, user, user, assistant it counts as answered, as the last thing before
      // it that isn't from a user is a tool. With nothing after it, a message is unanswered in
      // either case.
      const isAnswered = next !== undefined && (next !== 'user' || isTakenIn)
      return isAnswered ? [] : [`${id}: "${content}" was forgotten`]
    })
  }

  /** A server that has just started may not have begun with what waits. */
  private async untilQuiet(client: Client): Promise<void> {
    const end = Date.now() + QUIET_TIMEOUT_MS
    for (let quiet = 0; quiet < 4; quiet++) {
      // The loop's increment turns -1 into 0, so four calm looks in a row are needed, each
      // followed by 150 ms. Calm, calm, busy starts the count afresh.
      if (await this.isBusy(client)) quiet = -1
      if (Date.now() > end) {
        // The check goes on after this and reads the chats as they are.
        this.report('The server never came to rest')
        return
      }
      await sleep(150)
    }
  }

  private async isBusy(client: Client): Promise<boolean> {
    // What an agent still asks is told to whoever reads its chat.
    const recent = [...this.ledger.said].filter(([, said]) =>
      said.some(({ texts }) => !this.settled.has(texts[0]!)),
    )
    // Only chats with a message that no check has seen yet are read, which spares the others at
    // each look.
    const chats = recent.map(([id]) => client.invoke('sessions:getMessages', id) as Promise<Session | null>)
    const isWaiting = (await Promise.all(chats)).some((chat) =>
      chat?.messages.some(({ isQueued }) => isQueued),
    )
    // What the phone wrote and the server has not yet fetched also counts as work to be done.
    const isHeard = this.telegram.waiting() === 0
    return (
      isWaiting || !isHeard || ((await client.invoke('server:getActiveSessions')) as unknown[]).length > 0
    )
  }
}
