/*
 * Measures whether chats on a messaging platform slow down the page, and whether their messages
 * pile up in the server's memory. A local Telegram server and a model that sends the time stand in
 * for the real ones, and sessions are tied to chats through a bindings file. First, turns from the
 * page are timed in a session without chats and in one with three slow ones. Then the Telegram
 * side itself starts the turns, and memory is compared after 100 and after 1,000 of them.
 */
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { writeEngineSettings } from '../../tests/engine-program'
import { startServerProgram } from '../../tests/server-program'
import { startTelegramServer } from '../../tests/telegram-server'
import { startClockModel } from '../clock-model'
import { median } from '../median'
import { measureDelays, measureMemory, runTurns } from '../server-turns'

const ROUNDS = 8
const SLOW_ANSWER_MS = 1500
const SLOW_CHATS = [1, 2, 3]
const CHATS = 10

/** What chats on other platforms cost the page, and what their messages leave behind in the server. */
export async function bench(): Promise<{ name: string; ratio: number; limit: number }[]> {
  const home = mkdtempSync(join(tmpdir(), 'lumet-bench-messaging-'))
  process.env.HOME = home
  const [model, telegram] = await Promise.all([startClockModel(), startTelegramServer()])
  writeEngineSettings(model.url)
  // Port 0 lets the inspector take any free port. Its address is then found in the server's
  // output, which is what `measureMemory` is given.
  const server = await startServerProgram(join(process.cwd(), 'build/main/headless.mjs'), {
    ORVAN_CODE_CLI: join(process.cwd(), 'vendor/orvan-code/dist/cli.js'),
    LUMET_TELEGRAM_API_ROOT: telegram.url,
    NODE_OPTIONS: '--inspect=127.0.0.1:0',
  })
  const { url, token } = server
  const visitor = createNodeRpcClient(url, { token })
  const { id: workspaceId } = (await visitor.invoke('server:createWorkspace', 'Bench')) as { id: string }
  const client = createNodeRpcClient(url, { token, workspaceId })
  try {
    const created: string[] = []
    // Twelve sessions: one without chats, one for the slow chats and ten for the memory turns.
    while (created.length < CHATS + 2) {
      created.push(((await client.invoke('sessions:create', workspaceId)) as Session).id)
    }
    // In their first turn sessions take other ids.
    await runTurns(client, created, created.length, 'Hello')
    const sessions = (await client.invoke('sessions:get')) as Session[]
    const [plain, busy, ...ids] = sessions.map(({ id }) => id) as [string, string, ...string[]]
    // Numbers from 100 on, so the ten chats can't collide with the slow chats 1 to 3.
    const chatOf = (id: string) => 100 + ids.indexOf(id)
    const bind = (sessionId: string, channelId: number) => ({
      id: `b${channelId}`,
      workspaceId,
      sessionId,
      platform: 'telegram',
      channelId: String(channelId),
      config: { responseMode: 'streaming' },
    })
    // Nobody has asked for this workspace's messaging yet, so its files are still to be read.
    const folder = join(home, '.lumet-dadud', 'workspaces', workspaceId, 'messaging')
    mkdirSync(folder, { recursive: true })
    // The busy session is bound three times, so each of its answers goes out to three chats; with
    // the ten others that makes 13 bindings.
    const bindings = [...SLOW_CHATS.map((chat) => bind(busy, chat)), ...ids.map((id) => bind(id, chatOf(id)))]
    writeFileSync(join(folder, 'bindings.json'), JSON.stringify(bindings))
    // Comes after the file is written, so that messaging finds the bindings when it starts.
    await client.invoke('messaging:saveTelegram', '1:token')

    telegram.delay = SLOW_ANSWER_MS
    const [without, withChats]: [number[], number[]] = [[], []]
    // Both sessions are timed in every round, so that a change in the machine's load meets both.
    for (let round = 0; round < ROUNDS; round++) {
      without.push(...(await measureDelays(client, [plain])))
      withChats.push(...(await measureDelays(client, [busy])))
    }
    // If no message had reached Telegram, the two times would be alike and the limit would hold
    // without proving anything.
    if (!telegram.sent.length) throw new Error('The chats were told nothing')

    telegram.delay = 0
    // Given to `runTurns` as the way to speak, so these turns come in as private Telegram messages
    // and not through the client.
    const say = (id: string, text: string) => {
      const chat = { id: chatOf(id), type: 'private' }
      telegram.write({ text, chat })
    }
    await runTurns(client, ids, 100, 'Hello', say)
    // Read after 100 turns, when what is set up only once is already there; the next 900 then show
    // what messages leave behind.
    const before = await measureMemory(server.output())
    await runTurns(client, ids, 900, 'Hello', say)
    const after = await measureMemory(server.output())
    return [
      {
        name: 'from the model to the page while three chats answer slowly, against none',
        ratio: median(withChats) / median(without),
        limit: 1.2,
      },
      {
        name: "the server's memory after 1,000 chat messages, against 100",
        ratio: after / before,
        limit: 1.2,
      },
    ]
  } finally {
    // The clients go first, then the server, and only then the model and the Telegram server that
    // it talks to.
    for (const each of [visitor, client]) each.destroy()
    await server.end('SIGTERM')
    model.close()
    await telegram.close()
    rmSync(home, { recursive: true, force: true, maxRetries: 3 })
  }
}
