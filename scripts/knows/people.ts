/*
 * Drives several chats at once with random steps and checks that the model is told what each
 * chat's window shows. The same object also answers the model's requests, so a comparison sends a
 * marked question, waits until the request with that mark arrives, and holds it against the
 * messages read beforehand. Marks come from one counter, and the maps of summaries and answers let
 * a mark be traced through compaction or a broken reply. The workspaces and data sources must be
 * settled before any work begins.
 */
import type { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import { buildConversationSummaryPrompt } from '@lumet/shared/dadud/core/context-blocks'
import type { SessionEvent } from '@lumet/shared/protocol/session-events'
import type { RemoteSessionTransferPayload } from '@lumet/shared/protocol/session-requests'
import type { StoredAttachment } from '@lumet/shared/sessions/message-types'
import { findOpenPlan } from '@lumet/shared/sessions/open-plan'
import type { Session } from '@lumet/shared/sessions/session-projection'
import type { SessionBundle } from '@lumet/shared/sessions/session-types'
import type { TavrelDataSourceRecord } from '@lumet/shared/warehouse/data-source-types'
import { writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type {
  ChatMessage,
  ChatRequest,
  ModelEndpoint,
  ScriptedAnswer,
} from '../../tests/model-endpoint/model-endpoint'
import { Composers } from '../kills/composers'
import type { Random } from '../random'
import { answer } from './answers'
import {
  findMarks,
  readDataSource,
  readRequest,
  readShown,
  tellsOfOtherData,
  textOf,
  withoutAsides,
  withoutRepeatedNames,
} from './marks'

export const MODELS = ['scripted-model', 'other-model']
const CHATS = 5
const STEPS_PER_CHAT = 45
/** Of what was said longer ago, a branch is told the user's words alone. */
const SEED_MARKS = 24
/**
 * A word listed more often is drawn more often: 'work' comes up in 3 of 11 draws. 'hello' is no
 * order that the scripted model knows, so it gets the plain reply.
 */
const ORDERS = ['hello', 'work', 'work', 'work', 'slow', 'think', 'fail', 'break', 'cut', 'plan', 'ask']
/**
 * storeFiles appends a mark to these bytes, and marksOf finds it again in the decoded picture that
 * the model receives.
 */
const PICTURE = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)

type Client = ReturnType<typeof createNodeRpcClient>

/** Before its window had a word of the answer, which may have been on the way. */
function isStopped(shown: Session['messages'], { messages }: ChatRequest): boolean {
  // Only a request that ends with a user's question can count here. The question is looked up in
  // the window by its mark, and the very next message must be the notice of the interruption; with
  // no mark or no match the place is -1 and the answer is no.
  const last = messages.at(-1)!
  const [asked] = last.role === 'user' ? findMarks(withoutAsides(textOf(last))) : []
  const place = asked ? shown.findIndex(({ content }) => content.includes(asked)) : -1
  return place >= 0 && shown[place + 1]?.content === 'Response interrupted'
}

function findOtherSettings(
  { dataSourceId, messages, model }: Session,
  sources: readonly TavrelDataSourceRecord[],
  asked: ChatRequest,
): string[] {
  const problems: string[] = []
  if (model && asked.model !== model) problems.push(`${asked.model} is asked instead of ${model}`)
  // A chat without a known source is expected to be told 'None', and counts as never moved.
  const { name = 'None', movedAt = 0 } = sources.find(({ id }) => id === dataSourceId) ?? {}
  const told = asked.messages.flatMap((message) => readDataSource(message) ?? [])
  // Only the last two names told matter. With Shop and then Bank, before is Shop and now is Bank;
  // with a single name, before falls back to 'None'.
  const [before = 'None', now] = [told.at(-2), told.at(-1)]
  if (now !== name) problems.push(`is told of the data source ${now} instead of ${name}`)
  // The source itself was changed after the user had already written here, so earlier results may
  // come from the old place even though the name is the same.
  const isMoved = messages.some(({ role, timestamp }) => role === 'user' && timestamp < movedAt)
  const isNew = ![now, 'None'].includes(before)
  // A switch from one named source to another must be told in the newest message, hence slice(-1).
  // If the source only moved, the notice may stand anywhere in the request, hence slice(0).
  if ((isMoved || isNew) && !asked.messages.slice(isNew ? -1 : 0).some(tellsOfOtherData))
    problems.push(`is not told that ${before} was another data source`)
  return problems
}

/** They chat at random, and now and then compare what the model is told with what their window shows. */
export class People {
  /** The first difference of each chat. */
  readonly found = new Map<string, string>()
  compared = 0
  /**
   * One counter serves all kinds of marks, so Q7z and A7z never both come from it.
   */
  private number = 0
  private workspaceIds: string[] = []
  private dataSources: TavrelDataSourceRecord[] = []
  private readonly chats: string[] = []
  private readonly composers = new Composers()
  private readonly steps = new Map<string, string[]>()
  /** The last message that a copy brought along. */
  private readonly copies = new Map<string, string | undefined>()
  private readonly summaries = new Map<string, string[]>()
  /**
   * Keyed by the very array of messages, so findDifferences can get the marks of a reply from the
   * request kept by the model endpoint.
   */
  private readonly answers = new Map<ChatMessage[], string[]>()
  /**
   * Filled by compare and called from answer: the key is the mark of a question, the value
   * resolves the promise waiting for its request.
   */
  private readonly awaited = new Map<string, (request: ChatRequest) => void>()

  constructor(
    private readonly random: Random,
    private readonly model: ModelEndpoint,
    private readonly log: (text: string) => void,
  ) {}

  /**
   * An arrow property keeps its this when it is handed to the scripted answer as a plain function.
   */
  private readonly makeMark = (kind: string): string => `${kind}${++this.number}z`

  /**
   * Must finish before work: chats are created in the first workspace, and changeData picks from
   * the sources. The two sources differ only in name, so a change between them shows by name
   * alone.
   */
  async settle(client: Client): Promise<void> {
    await client.invoke('onboarding:deferSetup')
    for (const name of ['Sales', 'Stock']) {
      this.workspaceIds.push(((await client.invoke('server:createWorkspace', name)) as { id: string }).id)
    }
    for (const name of ['Shop', 'Bank']) {
      const place = { host: '127.0.0.1', port: 9, user: 'ann', password: 'secret', database: 'sales' }
      const created = await client.invoke('tavrel:dataSources:create', { name, ...place })
      this.dataSources.push(created as TavrelDataSourceRecord)
    }
    client.destroy()
  }

  answer(request: ChatRequest): ScriptedAnswer {
    const last = request.messages.at(-1)!
    // Requests without tools are taken for summaries or titles and skip the checks, as they are
    // not the chat itself.
    if (!request.tools?.length) return this.sumUp(textOf(last))
    const { problems } = readRequest(request, this.summaries)
    // The key is cut to 30 characters, 11 of them the prefix, so problems that begin alike share
    // one entry and are written to a file once.
    if (problems.length > 0) this.report(`a request: ${problems.join()}`.slice(0, 30), problems, { request })
    const asked = findMarks(withoutAsides(textOf(last))).findLast((mark) => mark.startsWith('Q'))
    if (last.role === 'user' && asked) this.awaited.get(asked)?.(request)
    const given = answer(this.random, this.makeMark, request)
    // Only marks in the text are kept, not those in tool calls. A reply without text becomes the
    // string 'undefined', which holds no mark.
    this.answers.set(request.messages, findMarks(String(given.text)))
    return given
  }

  private sumUp(text: string): ScriptedAnswer {
    // Building the prompt for an empty message yields its first line, by which a request for a
    // summary is recognised even without the conversation tag.
    const [opening = ''] = buildConversationSummaryPrompt([{ type: 'user', content: '' }])!.split('\n')
    if (!text.includes('<conversation>') && !text.startsWith(opening)) return { text: 'A title' }
    const mark = this.makeMark('S')
    const told = withoutRepeatedNames(findMarks(withoutAsides(text)))
    // Summaries of summaries are flattened. If S9z stands for Q1z and A2z, a summary of S9z and
    // Q10z is stored as Q1z, A2z, Q10z, so readRequest needs to look up only once.
    this.summaries.set(
      mark,
      told.flatMap((each) => this.summaries.get(each) ?? each),
    )
    return { delay: this.random.between(0, 400), text: `Summary ${mark}: all that was said.` }
  }

  async work(connect: (workspaceId?: string) => Client, end: number): Promise<void> {
    const client = connect(this.workspaceIds[0])
    client.on('session:event', (given) => {
      const event = given as SessionEvent
      this.composers.hear(client, event)
      // A session can get a new id while in use. Its place, steps and copy boundary move along, or
      // later steps would go to the old id; a place of -1 means that the chat was already left.
      if (event.type === 'session_id_changed') {
        const place = this.chats.indexOf(event.previousId)
        if (place >= 0) this.chats[place] = event.sessionId
        this.steps.set(event.sessionId, this.steps.get(event.previousId) ?? [])
        this.copies.set(event.sessionId, this.copies.get(event.previousId))
      } else if (event.type === 'permission_request') {
        const { requestId, questions = [] } = event.request
        // The question 'Which one, 12 #?' is answered with R12z, the result that findLooseCalls
        // expects for that call. A request without questions is simply allowed with no answers.
        const answers = questions.map(({ question }, index) => [index, `R${/\d+/.exec(question)![0]}z`])
        const allows = [event.sessionId, requestId, true, false, { answers: Object.fromEntries(answers) }]
        client.invoke('sessions:respondToPermission', ...allows).catch(() => {})
      }
    })
    const chat = async (_: unknown, place: number) => {
      while (Date.now() < end) {
        // The server refuses some of it, such as a change while the agent works.
        await this.step(client, place).catch((error) => this.log(`${this.chats[place]} ${String(error)}`))
        await sleep(this.random.between(0, 300))
      }
    }
    // The chats run side by side on one client, so it may be destroyed only when all have ended. A
    // step begun before the end is still waited for.
    await Promise.all(Array.from({ length: CHATS }, chat))
    client.destroy()
  }

  private async step(client: Client, place: number): Promise<void> {
    const { random } = this
    const id = this.chats[place]
    // The note made by goTo counts as well, so a fresh chat takes 45 more steps before its place
    // begins another one.
    if (!id || this.steps.get(id)!.length > STEPS_PER_CHAT) {
      const { id: newId } = (await client.invoke('sessions:create', this.workspaceIds[0], {})) as Session
      return this.goTo(place, newId, 'begins')
    }
    const command = (fields: object) => client.invoke('sessions:command', id, fields)
    const steps: [weight: number, name: string, step: () => unknown][] = [
      [20, 'compares', () => this.compare(client, id)],
      [14, 'says', () => this.say(client, id, random.pick(ORDERS))],
      [3, 'says with files', () => this.say(client, id, 'work', true)],
      [5, 'stops', () => client.invoke('sessions:cancel', id, false)],
      [4, 'edits', () => this.repeat(client, id, true)],
      [2, 'retries', () => this.repeat(client, id, false)],
      [3, 'approves', () => this.approve(client, id)],
      [1.5, 'compacts', () => client.invoke('sessions:sendMessage', id, '/compact')],
      [1, 'branches', () => this.branch(client, place, id)],
      [0.5, 'copies', () => this.copy(client, place, id)],
      [1, 'model', () => client.invoke('session:setModel', id, this.workspaceIds[0], random.pick(MODELS))],
      [2, 'data', () => this.changeData(client, id)],
      [1, 'folder', () => command({ type: 'updateWorkingDirectory', dir: random.pick(['/tmp', '/usr']) })],
      [4, 'waits', () => sleep(random.between(0, 1500))],
    ]
    let choice = random.between(
      0,
      steps.reduce((sum, [weight]) => sum + weight, 0),
    )
    // Each weight is taken off until the choice falls below zero. The weights add up to 62: a
    // choice of 30 leaves 10 after 'compares' and -4 after 'says', which is then taken.
    const [, name, step] = steps.find(([weight]) => (choice -= weight) < 0)!
    // Noted before the step runs, so a step that fails still stands in the record.
    this.note(id, name)
    await step()
  }

  private note(id: string, step: string): void {
    this.steps.set(id, [...(this.steps.get(id) ?? []), step])
    this.log(`${id} ${step}`)
  }

  private goTo(place: number, id: string, step: string): void {
    this.chats[place] = id
    this.note(id, step)
  }

  private async say(client: Client, id: string, order: string, hasFiles = false): Promise<string> {
    // Must stay the first use of the counter and come before any await, because compare works out
    // this mark in advance.
    const mark = this.makeMark('Q')
    const files = hasFiles ? await this.storeFiles(client, id) : []
    const text = `Please ${order} ${mark}`
    this.log(`${id} ${text}`)
    const options = { optimisticMessageId: `message-${mark}` }
    const stored = files.map((file) => file.stored)
    const sent = files.map((file) => file.sent)
    await client.invoke('sessions:sendMessage', id, text, sent, stored, options)
    return mark
  }

  private async storeFiles(client: Client, id: string) {
    const [text, picture] = [this.makeMark('F'), this.makeMark('P')]
    const files = [
      { type: 'text', name: `${text}.txt`, mimeType: 'text/plain', content: Buffer.from('A text') },
      {
        ...{ type: 'image', name: `${picture}.png`, mimeType: 'image/png' },
        content: Buffer.concat([PICTURE, Buffer.from(picture)]),
      },
    ]
    return Promise.all(
      files.map(async ({ content, ...named }) => {
        const file = { ...named, path: named.name, size: content.length, base64: content.toString('base64') }
        const stored = (await client.invoke('file:storeAttachment', id, file)) as StoredAttachment
        const { storedPath } = stored
        // Only a picture is sent with its bytes; a text file goes by its stored path.
        return {
          stored,
          sent: { ...file, storedPath, base64: file.type === 'image' ? file.base64 : undefined },
        }
      }),
    )
  }

  private readonly read = async (client: Client, id: string): Promise<Session> =>
    (await client.invoke('sessions:getMessages', id)) as Session

  /** Once nothing runs there. What was said behind a plan waits for its answer. */
  private async readAtRest(client: Client, id: string): Promise<Session> {
    for (const end = Date.now() + 20_000; Date.now() < end; await sleep(100)) {
      const session = await this.read(client, id)
      const { messages } = session
      // Queued messages keep the chat from counting as at rest, unless an open plan holds them
      // back. Callers may therefore still get queued messages.
      const isWaiting = messages.some(({ isQueued }) => isQueued) && !findOpenPlan(messages)
      if (!session.isProcessing && !isWaiting) return session
    }
    // After 20 seconds the step is given up; the loop in work logs the error and goes on with
    // another step.
    throw new Error('It never came to rest')
  }

  /** Of what a copy or a branch brought along, its summary tells still. */
  private async repeat(client: Client, id: string, isEdit: boolean): Promise<void> {
    const { messages, branchFromMessageId } = await this.readAtRest(client, id)
    const lastOld = this.copies.get(id) ?? branchFromMessageId
    // Starts after the last message brought along. In a chat of its own nothing matches, findIndex
    // gives -1, and the slice from 0 keeps everything.
    const own = messages.slice(messages.findIndex((message) => message.id === lastOld) + 1)
    const last = own.findLast(({ role, isQueued }) => role === 'user' && !isQueued)
    if (!last) return
    const content = `Please ${this.random.pick(ORDERS)} ${this.makeMark('Q')}`
    const type = isEdit ? 'updateMessageContent' : 'retryMessage'
    await client.invoke('sessions:command', id, { type, messageId: last.id, ...(isEdit && { content }) })
  }

  private async changeData(client: Client, id: string): Promise<unknown> {
    const { id: sourceId } = this.random.pick(this.dataSources)
    if (this.random.chance(0.8))
      return client.invoke('tavrel:dataSources:setSessionDataSource', this.workspaceIds[0], id, sourceId)
    // It keeps its name, but leads to another database from now on.
    const host = `127.0.0.${Math.floor(this.random.between(1, 200))}`
    const changed = await client.invoke('tavrel:dataSources:update', sourceId, { host })
    // Looked up after the await, since another chat may have changed the list meanwhile. with()
    // makes a new array, so the list that a running comparison holds stays as it was.
    const place = this.dataSources.findIndex((source) => source.id === sourceId)
    this.dataSources = this.dataSources.with(place, changed as TavrelDataSourceRecord)
  }

  private async approve(client: Client, id: string): Promise<void> {
    const plan = findOpenPlan((await this.readAtRest(client, id)).messages)
    if (!plan) return
    const command = (fields: object) => client.invoke('sessions:command', id, fields)
    // Half of the approvals compact the chat first. The pending plan is registered before that,
    // and the approval is sent only if the server lets it be marked as dispatched.
    if (this.random.chance(0.5)) {
      const { planPath, id: planId } = plan
      await command({ type: 'setPendingPlanExecution', planPath, planId })
      await client.invoke('sessions:sendMessage', id, '/compact')
      await this.readAtRest(client, id)
      await command({ type: 'markCompactionComplete' })
      if (!(await command({ type: 'markPendingPlanExecutionDispatched' }))) return
    }
    const text = `Plan approved, please execute. ${this.makeMark('Q')}`
    await client.invoke('sessions:sendMessage', id, text, undefined, undefined, { planId: plan.id })
  }

  private async branch(client: Client, place: number, id: string): Promise<void> {
    // Read without waiting for rest, so a branch may start while its parent works. Streaming and
    // intermediate answers are left out as starting points.
    const { messages, workspaceId } = await this.read(client, id)
    const answers = messages.filter(
      ({ role, isIntermediate, isStreaming }) => role === 'assistant' && !isIntermediate && !isStreaming,
    )
    if (answers.length === 0) return
    const from = { branchFromSessionId: id, branchFromMessageId: this.random.pick(answers).id }
    const { id: newId } = (await client.invoke('sessions:create', workspaceId, from)) as Session
    this.goTo(place, newId, `branches from ${id}`)
  }

  /** As the app copies it to another server. */
  private async copy(client: Client, place: number, id: string): Promise<void> {
    await this.readAtRest(client, id)
    const bundle = (await client.invoke('sessions:export', id)) as SessionBundle
    const told = (await client.invoke('sessions:exportRemoteTransfer', id)) as RemoteSessionTransferPayload
    const summary = { transferredSessionSummary: told.summary, transferredSessionSummaryApplied: false }
    // The summary has to be in the header before the import, marked as not yet applied.
    Object.assign(bundle.session.header, summary)
    const workspaceId = this.random.pick(this.workspaceIds)
    const imported = await client.invoke('sessions:import', workspaceId, bundle, 'fork')
    const { sessionId } = imported as { sessionId: string }
    // Kept so that repeat touches only what was said after the copy.
    this.copies.set(sessionId, bundle.session.messages.findLast(({ type }) => type === 'user')?.id)
    this.goTo(place, sessionId, `copies ${id}`)
  }

  private async compare(client: Client, id: string): Promise<void> {
    const shown = await this.readAtRest(client, id)
    // With messages waiting behind an open plan, the new question would not be the next thing the
    // model is asked.
    if (shown.messages.some(({ isQueued }) => isQueued)) return
    // Held before the question goes out, so that a source changed by another chat meanwhile does
    // not alter what is expected.
    const sources = this.dataSources
    // Foretells the mark that say will draw: with the counter at 40 it is Q41z. No await may come
    // between this line and the call, or another chat could take the number.
    const mark = `Q${this.number + 1}z`
    // Registered before sending, because the request may reach the model before the call to the
    // server returns.
    const request = new Promise<ChatRequest>((resolve) => this.awaited.set(mark, resolve))
    await this.say(client, id, 'hello')
    const asked = await Promise.race([request, sleep(20_000)])
    this.awaited.delete(mark)
    // The engine was killed meanwhile.
    if (!asked) return
    this.compared += 1
    const problems = [
      ...findOtherSettings(shown, sources, asked),
      ...this.findDifferences(shown, asked, mark),
    ]
    if (problems.length > 0) this.report(id, problems, { shown, asked })
  }

  private findDifferences(shown: Session, asked: ChatRequest, mark: string): string[] {
    const { messages, branchFromMessageId } = shown
    // How much of an answer was still taken in, its two sides may see differently.
    const cut = this.model.requests.flatMap((each) =>
      each.aborted || isStopped(messages, each) ? (this.answers.get(each.messages) ?? []) : [],
    )
    const { marks, retold } = readRequest(asked, this.summaries)
    const expected = [...readShown(messages, branchFromMessageId), mark]
    const point = messages.findIndex(({ id }) => id === branchFromMessageId)
    // In a branch that brought along 30 marks, the first 6 are old. Without a branch the point is
    // -1, the slice is empty, and nothing is old.
    const old = readShown(messages.slice(0, point + 1), branchFromMessageId).slice(0, -SEED_MARKS)
    // Summaries and looks back tell of answers and questions.
    const isLeftOut = (each: string) => retold.size > 0 && (/^[CRFP]/.test(each) || old.includes(each))
    const missing = expected.filter(
      (each) => !marks.includes(each) && !cut.includes(each) && !isLeftOut(each),
    )
    // Read without the branch point, so it includes the parent's work. A branch is not expected to
    // know that work, but knowing it is no surplus either.
    const visible = [...readShown(messages), mark]
    // A stop may come before the last of several calls has begun.
    const surplus = marks.filter(
      (each) => !visible.includes(each) && !cut.includes(each) && !each.startsWith('C'),
    )
    const problems: string[] = []
    if (missing.length > 0) problems.push(`lacks ${missing.join(' ')}`)
    if (surplus.length > 0) problems.push(`has still ${surplus.join(' ')}`)
    const inOrder = (list: string[]) =>
      list.filter((each) => /^[QA]/.test(each) && !retold.has(each) && !cut.includes(each)).join()
    // Order is judged only when nothing is missing, surplus or old, and only by questions and
    // answers that were neither retold nor cut.
    if (problems.length === 0 && old.length === 0 && inOrder(marks) !== inOrder(expected))
      problems.push('has another order')
    return problems
  }

  private report(id: string, problems: string[], seen: object): void {
    this.log(`DIFFERENCE ${id} ${problems.join('; ')}`)
    // Every difference is logged, but only the first for each key gets a file and counts. The
    // entry is set before the name is made, so numbering starts at 1.
    if (this.found.has(id)) return
    this.found.set(id, problems.join('; '))
    const name = `difference-${this.found.size}.json`
    const record = { id, problems, steps: this.steps.get(id), ...seen }
    writeFileSync(join(homedir(), name), JSON.stringify(record, null, 1))
    console.log(`${name} ${id}: ${problems.join('; ').slice(0, 500)}`)
  }
}
