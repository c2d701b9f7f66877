/*
 * Measures what serving chats costs the engine: its start with and without the chat commands, the
 * way of streamed text to one chat or to twenty, and the memory that turns leave behind. The start
 * is timed on whole processes. For the rest, one bridge runs the built engine against a model
 * whose text carries the time it was sent, and a channel in this process notes the delays. The
 * order matters, as the memory is read after the timed rounds, on the same bridge and channel.
 */
import { AcpBridge } from '@lumet/engine-channels/bridge/acp-bridge'
import { RecordingChannel } from '@lumet/engine-channels/testing/recording-channel'
import { anEnvelope, openConfig } from '@lumet/engine-channels/testing/try-channel'
import { openJsonRpcPeer } from '@lumet/shared/utils/json-rpc-peer'
import { build } from 'esbuild'
import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { writeEngineSettings } from '../../tests/engine-program'
import { startClockModel } from '../clock-model'
import { compare } from '../compare-times'
import { median } from '../median'

const CHATS = 20
const ROUNDS = 5
const STARTS = 25
const CLI = resolve('vendor/orvan-code/dist/cli.js')

/** What the chats cost an engine that has none, and what they cost each other. */
export async function bench(): Promise<{ name: string; ratio: number; limit: number }[]> {
  const home = mkdtempSync(join(tmpdir(), 'lumet-bench-channels-'))
  process.env.HOME = home
  const start = await compare(startEngine(CLI), startEngine(await buildWithoutChannels(home)), STARTS, 1)

  const model = await startClockModel()
  writeEngineSettings(model.url)
  const bridge = new AcpBridge({ cliEntryPath: CLI, cwd: home })
  await bridge.start()
  try {
    const channel = new TimedChannel('bot', { ...openConfig, cwd: home }, bridge)
    // Sends one message to each of the first `chats` chats at once and resolves when all of them
    // are handled.
    const say = (text: string, chats: number) =>
      Promise.all(
        Array.from({ length: chats }, (_, chat) =>
          channel.handleInbound(anEnvelope({ text, chatId: `chat-${chat}` })),
        ),
      )
    // A first turn for every chat that isn't timed, so the rounds don't include what a new chat
    // costs.
    await say('Hello', CHATS)
    const [alone, together]: [number[], number[]] = [[], []]
    for (let round = 0; round < ROUNDS; round++) {
      // Each round measures one chat and then twenty, so both sets of delays see the machine in a
      // similar state.
      for (const [delays, chats] of [
        [alone, 1],
        [together, CHATS],
      ] as const) {
        // The channel keeps one array throughout, so it is emptied before each measurement and its
        // values are copied out afterwards.
        channel.delays.length = 0
        await say('Stream', chats)
        delays.push(...channel.delays)
      }
    }
    // A turn here is one message in one chat: 5 rounds of 20 make 100, and the 45 after the first
    // reading make it 1,000.
    for (let turn = 0; turn < 100 / CHATS; turn++) await say('Hello', CHATS)
    const before = measureMemory()
    for (let turn = 0; turn < 900 / CHATS; turn++) await say('Hello', CHATS)
    return [
      {
        name: 'starting an engine that could serve chats, against one that could not',
        ratio: start,
        limit: 1.05,
      },
      {
        name: `from the model to the chat with ${CHATS} chats, against one`,
        ratio: median(together) / median(alone),
        limit: 3,
      },
      {
        name: "the chats' memory after 1,000 turns, against 100",
        ratio: measureMemory() / before,
        limit: 1.2,
      },
    ]
  } finally {
    bridge.stop()
    model.close()
    rmSync(home, { recursive: true, force: true, maxRetries: 3 })
  }
}

class TimedChannel extends RecordingChannel {
  /** How long each piece of text was on its way from the model. */
  readonly delays: number[] = []

  override onResponseChunk(_chatId: string, chunk: string): void {
    // The piece must begin with a time of this same clock. `parseFloat` reads that number and
    // ignores what follows: "1520.5 " arriving at 1523 counts as 2.5 ms.
    this.delays.push(performance.now() - parseFloat(chunk))
  }

  // The record of a test would count as memory.
  override async sendMessage(): Promise<void> {}

  override onTaskLifecycle(): void {}

  override onPromptEnd(): void {}
}

/** The same engine without the commands that lead to the chats. */
async function buildWithoutChannels(folder: string): Promise<string> {
  const outfile = join(folder, 'engine.cjs')
  // The entry is given as text, and `resolveDir` makes its relative import resolve within
  // `engine/src`.
  await build({
    stdin: {
      contents: "import { runAcp } from './run-acp'; runAcp({ isDesktop: true })",
      resolveDir: resolve('engine/src'),
    },
    outfile,
    bundle: true,
    platform: 'node',
    target: 'node20',
    format: 'cjs',
    logLevel: 'error',
    define: { 'process.env.LUMET_BRAND': '""' },
  })
  return outfile
}

/** Until it answers. */
function startEngine(program: string): () => Promise<void> {
  // Returns the start as a function, for `compare` to call repeatedly. The engine is killed as
  // soon as it answers `initialize`, so no orderly shutdown is timed.
  return async () => {
    const engine = spawn(process.execPath, [program, '--acp', '--channel=desktop'], {
      stdio: ['pipe', 'pipe', 'ignore'],
    })
    await openJsonRpcPeer({ input: engine.stdout, output: engine.stdin }).request('initialize')
    engine.kill('SIGKILL')
  }
}

/** What is still held once all is thrown away that is not needed. */
function measureMemory(): number {
  // The flag affects only contexts made after it is set, hence `gc` is taken from a new one. The
  // figure is the heap of this process, where bridge and channel live, and not the engine's.
  setFlagsFromString('--expose_gc')
  const collectGarbage = runInNewContext('gc') as () => void
  collectGarbage()
  return process.memoryUsage().heapUsed
}
