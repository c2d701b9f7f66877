import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import { isConnectionLoss } from '@lumet/shared/protocol/connection-state'
import type { Session } from '@lumet/shared/sessions/session-projection'
import type { SessionBundle } from '@lumet/shared/sessions/session-types'
import { appendFileSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { writeEngineSettings } from '../../tests/engine-program'
import { findLastingPort } from '../../tests/free-port'
import {
  startModelEndpoint,
  type ChatRequest,
  type ScriptedAnswer,
} from '../../tests/model-endpoint/model-endpoint'
import { startServerProgram, type RunningServer } from '../../tests/server-program'
import { Ledger } from './ledger'
import { createRandom, type Random } from './random'

const CHATS = 4
/** A chat that grows for ever would make each start slower. */
const MESSAGES_PER_CHAT = 25
const QUIET_TIMEOUT_MS = 60_000

type Client = ReturnType<typeof createNodeRpcClient>

/** Gives what was lost, doubled or refused without a reason. */
export async function survive(kills: number, seed: number): Promise<string[]> {
  const home = mkdtempSync(join(tmpdir(), 'lumet-kills-'))
  process.env.HOME = home
  const random = createRandom(seed)
  const model = await startModelEndpoint({ fallback: (request) => answer(random, request) })
  writeEngineSettings(model.url, { tools: { approvalMode: 'yolo' } })
  const env = {
    LUMET_RPC_PORT: String(await findLastingPort()),
    ORVAN_CODE_CLI: join(process.cwd(), 'vendor/orvan-code/dist/cli.js'),
  }
  const log = join(home, 'servers.log')
  const start = () => startServerProgram(join(process.cwd(), 'build/main/headless.mjs'), env)
  let server = await start()
  const problems: string[] = []
  const people = new People(random, problems)
  try {
    await people.settle(server)
    let killsSinceCheck = 0
    for (let kill = 1; kill <= kills; kill++) {
      killsSinceCheck += 1
      const work = people.work(server)
      await sleep(random.between(20, 1500))
      const engines = findEngines(server.pid)
      const isEngineOnly = engines.length > 0 && random.chance(0.4)
      if (isEngineOnly || random.chance(0.3)) for (const pid of engines) killNow(pid)
      if (isEngineOnly) {
        // What is under way has to cope with a new engine.
        await sleep(random.between(0, 500))
      } else {
        await server.end('SIGKILL')
        appendFileSync(log, `${server.output()}\n--- killed\n`)
        server = await start()
      }
      people.stop()
      await work
      if (random.chance(0.25) || kill === kills) {
        const count = problems.length
        await people.check(server, killsSinceCheck === 1)
        killsSinceCheck = 0
        console.log(`${kill} kills, ${people.count} chats`)
        if (problems.length > count) console.log(problems.slice(count).join('\n'))
      }
    }
    return problems
  } finally {
    await server.end('SIGKILL')
    await model.close()
    appendFileSync(log, server.output())
    if (problems.length === 0) rmSync(home, { recursive: true, force: true, maxRetries: 5 })
    else console.log(`What they left, with all that the servers wrote: ${home}`)
  }
}

function answer(random: Random, { tools, messages }: ChatRequest): ScriptedAnswer {
  if (!tools) return { text: 'A title' }
  const isAfterTool = messages.at(-1)!.role === 'tool'
  const delay = random.between(0, random.chance(0.2) ? 2000 : 100)
  if (!isAfterTool && random.chance(0.3)) {
    const command = { command: `sleep ${random.between(0, 0.3).toFixed(2)}`, description: 'Wait' }
    return { delay, text: 'I look.', toolCalls: [{ name: 'run_shell_command', arguments: command }] }
  }
  return { delay, text: 'All is well, as far as I can see', pieceDelay: random.between(0, 20) }
}

function findEngines(serverPid: number): number[] {
  return readdirSync('/proc').flatMap((name) => {
    try {
      const [, parent] = /^PPid:\s+(\d+)/m.exec(readFileSync(`/proc/${name}/status`, 'utf8')) ?? []
      const isEngine = readFileSync(`/proc/${name}/cmdline`, 'utf8').includes('--acp')
      return Number(parent) === serverPid && isEngine ? [Number(name)] : []
    } catch {
      return []
    }
  })
}

function killNow(pid: number): void {
  try {
    process.kill(pid, 'SIGKILL')
  } catch {
    // It has ended already.
  }
}

/** They chat, change things and import sessions, all at the same time, and send again what a cut left unanswered. */
class People {
  private readonly ledger = new Ledger()
  private readonly chats: string[] = []
  private readonly imported = new Map<string, string>()
  private readonly deleted = new Set<string>()
  /** Messages that were there at an earlier check. */
  private readonly settled = new Set<string>()
  private bundle: SessionBundle | undefined
  private workspaceId = ''
  private isWorking = false
  private number = 0

  constructor(
    private readonly random: Random,
    private readonly problems: string[],
  ) {}

  get count(): number {
    return this.ledger.said.size
  }

  async settle(server: RunningServer): Promise<void> {
    const visitor = createNodeRpcClient(server.url, { token: server.token })
    await visitor.invoke('onboarding:deferSetup')
    const { id } = (await visitor.invoke('server:createWorkspace', 'Sales')) as { id: string }
    visitor.destroy()
    this.workspaceId = id
  }

  private connect({ url, token }: RunningServer): Client {
    return createNodeRpcClient(url, { token, workspaceId: this.workspaceId })
  }

  stop(): void {
    this.isWorking = false
  }

  /** Until the server is gone, or somebody says stop. */
  async work(server: RunningServer): Promise<void> {
    this.isWorking = true
    const client = this.connect(server)
    const places = Array.from({ length: CHATS }, (_, place) => () => this.chat(client, place))
    await Promise.all(
      [...places, () => this.changeSettings(client), () => this.import(client)].map((act) =>
        this.repeat(act),
      ),
    )
    client.destroy()
  }

  private async repeat(act: () => Promise<void>): Promise<void> {
    while (this.isWorking) {
      try {
        await act()
      } catch (error) {
        if (isConnectionLoss(error)) return
        this.problems.push(`Refused: ${String(error)}`)
        return
      }
      await sleep(this.random.between(0, 200))
    }
  }

  private async chat(client: Client, place: number): Promise<void> {
    const { ledger, random } = this
    const id = this.chats[place]
    if (!id || ledger.said.get(id)!.size >= MESSAGES_PER_CHAT) {
      const created = (await client.invoke('sessions:create', this.workspaceId, {})) as Session
      ledger.said.set(created.id, new Map())
      this.chats[place] = created.id
      return
    }
    const number = ++this.number
    const command = (fields: object) => client.invoke('sessions:command', id, fields)
    const what = random.chance(0.6) ? 'say' : random.pick(['rename', 'label', 'flag', 'level'] as const)
    if (what === 'say') {
      const unanswered = [...ledger.said.get(id)!].find(([, isAcknowledged]) => !isAcknowledged)?.[0]
      const text = unanswered ?? `Message ${number}`
      const options = { optimisticMessageId: text.replace(' ', '-') }
      await ledger.say(id, text, () =>
        client.invoke('sessions:sendMessage', id, text, undefined, undefined, options),
      )
    } else if (what === 'rename') {
      const name = `Name ${number}`
      await ledger.change(`${id} name`, name, () => command({ type: 'rename', name }))
    } else if (what === 'label') {
      const labels = [`label-${number}`]
      await ledger.change(`${id} labels`, labels, () => command({ type: 'setLabels', labels }))
    } else if (what === 'flag') {
      const isFlagged = random.chance(0.5)
      await ledger.change(`${id} isFlagged`, isFlagged, () =>
        command({ type: isFlagged ? 'flag' : 'unflag' }),
      )
    } else {
      const level = random.pick(['off', 'low', 'medium', 'high'])
      await ledger.change(`${id} thinkingLevel`, level, () => command({ type: 'setThinkingLevel', level }))
    }
  }

  private async changeSettings(client: Client): Promise<void> {
    const number = ++this.number
    const [key, channel, args, value] = this.random.pick([
      ['input:getSpellCheck', 'input:setSpellCheck', [number % 2 === 0], number % 2 === 0],
      ['appearance:getPetSize', 'appearance:setPetSize', [64 + (number % 50)], 64 + (number % 50)],
      [
        'drafts:get someone',
        'drafts:set',
        ['someone', { text: `Draft ${number}` }],
        { text: `Draft ${number}` },
      ],
    ] as const)
    await this.ledger.change(key, value, () => client.invoke(channel, ...args))
  }

  private async import(client: Client): Promise<void> {
    const [source] = this.ledger.said.keys()
    if (!this.bundle) {
      // Not while it works.
      const bundle = source && (await client.invoke('sessions:export', source).catch(() => undefined))
      this.bundle = bundle as SessionBundle | undefined
      return
    }
    const name = `Imported ${++this.number}`
    const header = { ...this.bundle.session.header, name }
    const bundle = { ...this.bundle, session: { ...this.bundle.session, header } }
    const { sessionId } = (await client.invoke('sessions:import', this.workspaceId, bundle, 'fork')) as {
      sessionId: string
    }
    this.imported.set(name, sessionId)
    if (this.random.chance(0.3)) {
      await client.invoke('sessions:delete', sessionId)
      this.imported.delete(name)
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
        const chat = (await client.invoke('sessions:getMessages', id)) as Session | null
        if (!chat) {
          this.problems.push(`${id} is gone`)
          continue
        }
        const texts = chat.messages.filter(({ role }) => role === 'user').map(({ content }) => content)
        this.problems.push(...this.ledger.checkSaid(id, texts))
        if (isAllAnswered) this.problems.push(...this.findUnanswered(chat))
        for (const text of texts) this.settled.add(text)
        for (const field of ['name', 'labels', 'isFlagged', 'thinkingLevel'] as const) {
          this.problems.push(...this.ledger.check(`${id} ${field}`, chat[field]))
        }
        if (texts.length > 0 && !list.some((each) => each.id === chat.id))
          this.problems.push(`${id} isn't listed`)
      }
      for (const key of ['input:getSpellCheck', 'appearance:getPetSize', 'drafts:get someone']) {
        const [channel, ...args] = key.split(' ')
        this.problems.push(...this.ledger.check(key, await client.invoke(channel!, ...args)))
      }
      for (const [name, id] of this.imported) {
        const copy = (await client.invoke('sessions:getMessages', id)) as Session | null
        const count = list.filter((each) => each.name === name).length
        const isWhole = copy?.messages.length === this.bundle!.session.messages.length
        if (count !== 1 || !isWhole)
          this.problems.push(`${name}: ${count} times, ${copy?.messages.length} messages`)
      }
      for (const name of this.deleted) {
        if (list.some((each) => each.name === name)) this.problems.push(`${name} is back`)
      }
    } finally {
      client.destroy()
    }
  }

  private findUnanswered({ id, messages }: Session): string[] {
    return messages.flatMap(({ role, content }, index) => {
      if (role !== 'user' || this.settled.has(content)) return []
      const next = messages[index + 1]?.role
      // What the agent takes in at a tool call is answered together.
      const isTakenIn =
        messages.slice(0, index).findLast((earlier) => earlier.role !== 'user')?.role === 'tool'
      const isAnswered = next !== undefined && (next !== 'user' || isTakenIn)
      return isAnswered ? [] : [`${id}: "${content}" was forgotten`]
    })
  }

  /** A server that has just started may not have begun with what waits. */
  private async untilQuiet(client: Client): Promise<void> {
    const end = Date.now() + QUIET_TIMEOUT_MS
    for (let quiet = 0; quiet < 4; quiet++) {
      if (await this.isBusy(client)) quiet = -1
      if (Date.now() > end) {
        this.problems.push('The server never came to rest')
        return
      }
      await sleep(150)
    }
  }

  private async isBusy(client: Client): Promise<boolean> {
    if (((await client.invoke('server:getActiveSessions')) as unknown[]).length > 0) return true
    const chats = this.chats.map((id) => client.invoke('sessions:getMessages', id) as Promise<Session | null>)
    return (await Promise.all(chats)).some((chat) => chat?.messages.some(({ isQueued }) => isQueued))
  }
}
