/*
 * Starts the built program as a child process and talks to it as a chat user would, between a
 * scripted model endpoint and a scripted Telegram server. `model.answers` sets what the model will
 * say, and `telegram.sent` and `log` show what came of it. The tests share one `host` variable,
 * and the hosts keep their files in the home folder, where the tests change some to stage a crash
 * or a person already let in.
 */
import { execFileSync, spawn, spawnSync, type ChildProcess } from 'node:child_process'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { processPlace } from '@lumet/shared/utils/process-running'
import { startTelegramServer, type TelegramServer } from '../../../tests/telegram-server'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { buildEngineProgram, writeEngineSettings } from '../../../tests/engine-program'
import { startModelEndpoint, type ModelEndpoint } from '../../../tests/model-endpoint/model-endpoint'

const TOKEN = '1:very-secret-token'

let program: Awaited<ReturnType<typeof buildEngineProgram>>
let model: ModelEndpoint
let telegram: TelegramServer
let host: ChildProcess | undefined
/**
 * Grows over every host that the tests start and is never emptied, so a match may stem from an
 * earlier one.
 */
let log = ''

beforeAll(async () => {
  program = await buildEngineProgram()
  model = await startModelEndpoint()
  telegram = await startTelegramServer(TOKEN)
  // Only `tele` leads to the scripted server. `wrong` has a misspelt policy and `empty` lacks its
  // fields, so that the first test can see them left out while `tele` runs.
  writeEngineSettings(model.url, {
    env: { SCRIPTED_KEY: 'secret-key', BOT_TOKEN: TOKEN },
    permissions: { deny: ['Bash(rm *)'] },
    channels: {
      tele: { type: 'telegram', token: '$BOT_TOKEN', apiRoot: telegram.url },
      open: { type: 'telegram', token: TOKEN, apiRoot: 'http://127.0.0.1:9', senderPolicy: 'open' },
      wrong: { type: 'telegram', senderPolicy: 'opne', token: 'x' },
      empty: { type: 'feishu' },
    },
  })
})
afterAll(async () => {
  host?.kill('SIGKILL')
  await Promise.all([model.close(), telegram.close()])
  program.remove()
})

async function startHost(...command: string[]) {
  telegram.calls.length = 0
  host = spawn(process.execPath, [program.cliPath, ...command], { stdio: ['ignore', 'pipe', 'pipe'] })
  for (const stream of [host.stdout!, host.stderr!])
    stream.setEncoding('utf8').on('data', (text: string) => (log += text))
  await telegram.listening()
}

async function endHost() {
  // Listens before the signal is sent, so the exit can't be missed. A process that the signal
  // itself ends gives the code null, so 0 proves that the host caught it and shut down in order.
  const exit = new Promise((resolve) => host!.on('exit', resolve))
  host!.kill('SIGTERM')
  expect(await exit, log).toBe(0)
}

/** Completes with what the bot says next. */
async function say(text: string): Promise<string> {
  const before = telegram.sent.length
  telegram.write({ text })
  return nextMessage(before)
}

/**
 * `after` is the count of messages taken before the bot was spoken to, and so the index of the
 * first new one: with 3 sent before, it waits for a fourth and gives `sent[3]`.
 */
async function nextMessage(after: number): Promise<string> {
  await expect.poll(() => telegram.sent.length, { message: log }).toBeGreaterThan(after)
  return telegram.sent[after]!.text
}

const runs = (command: string) => ({ toolCalls: [{ name: 'run_shell_command', arguments: { command } }] })

test('people are let in by code, approve tools and schedule prompts in the chat, also after the host was killed', async () => {
  await startHost('channel', 'start')
  const code = /approve tele (\w{8})$/.exec(await say('hello'))![1]!
  // Another process approves the code while the host runs on, so the next message shows that the
  // host learns of it without a restart.
  const approved = execFileSync(process.execPath, [
    program.cliPath,
    'channel',
    'pairing',
    'approve',
    'tele',
    code,
  ])
  expect(approved.toString()).toBe('Ann Lee (7) may now talk to tele.\n')
  model.answers = [{ text: 'Hello *Ann*.' }]
  expect(await say('hello')).toBe('Hello <i>Ann</i>.')
  expect(JSON.stringify(model.requests.at(-1)!.messages)).toContain('can open no files of this machine')

  model.answers = [{ text: 'I look.', ...runs('printf 4711') }, { text: 'It says so.' }]
  expect(await say('what does it print?')).toContain('<code>printf 4711</code>')
  const answered = telegram.sent.length
  telegram.write({ text: '/approve' })
  // The answer and the confirmation may come in either order, so they are sorted before they are
  // compared.
  await expect
    .poll(() =>
      telegram.sent
        .slice(answered)
        .map(({ text }) => text)
        .sort(),
    )
    .toEqual(['It says so.', 'Permission approved.'])
  expect(JSON.stringify(model.requests.at(-1)!.messages)).toContain('4711')

  // Whatever ends the engine, the chat goes on with another one.
  const engineId = execFileSync('pgrep', ['-P', String(host!.pid), 'node']).toString()
  // `Number` puts up with the line break after one id but makes NaN of two, so this needs the host
  // to have a single child named node.
  process.kill(Number(engineId), 'SIGKILL')
  await expect.poll(() => log).toMatch(/Process exited[^]*\[tele\] goes on with a new engine/)
  expect(await say('still there?')).toBe('Done.')
  // The new engine knows what was said before the old one was killed.
  expect(JSON.stringify(model.requests.at(-1)!.messages)).toContain('4711')

  const create = { cron: '0 0 1 1 *', prompt: 'Wish a happy new year' }
  model.answers = [
    { toolCalls: [{ name: 'mcp__channel_loop__channel_loop_create', arguments: create }] },
    { text: 'Planned.' },
  ]
  const asked = telegram.sent.length
  expect(await say('greet us every year')).toContain('channel_loop_create')
  telegram.write({ text: '/approve' })
  // The question already seen is one; the confirmation and the model's last answer make three.
  await expect.poll(() => telegram.sent.length).toBe(asked + 3)

  model.answers = [{ text: 'Never finished', delay: 60_000 }]
  const before = model.requests.length
  telegram.write({ text: 'a long task' })
  // The host must be killed in the middle of a turn, so wait until the model has been asked.
  await expect.poll(() => model.requests.length).toBe(before + 1)
  host!.kill('SIGKILL')
  // After a restart of the machine, another process has its number.
  writeFileSync(join(homedir(), '.orvan/channels/host.pid'), `${process.pid} ${processPlace} 1`)

  // It was due while nothing ran.
  const path = join(homedir(), '.orvan/channels/loops.json')
  const [loop] = JSON.parse(readFileSync(path, 'utf8')) as object[]
  // Moves the creation back by years, so that the yearly time has passed since and the loop is
  // overdue when the next host starts.
  writeFileSync(path, JSON.stringify([{ ...loop, createdAt: '2020-06-01T00:00:00.000Z' }]))
  model.answers = [{ text: 'Happy new year!' }]
  const sent = telegram.sent.length
  await startHost('channel', 'start')
  const news = [await nextMessage(sent), await nextMessage(sent + 1)]
  expect(news).toContain('Happy new year!')
  expect(news).toContainEqual(expect.stringContaining('stopped before it could answer'))
  model.answers = [{ text: 'We were there.' }]
  expect(await say('where were we?')).toBe('We were there.')
  expect(JSON.stringify(model.requests.at(-1)!.messages)).toContain('It says so.')

  // `spawnSync` gives its result only once the process has ended, so the second host has to give
  // up by itself.
  const second = spawnSync(process.execPath, [program.cliPath, 'serve'], { encoding: 'utf8' })
  expect([second.status, second.stderr]).toEqual([1, expect.stringContaining('The channels run already')])
  await endHost()
  expect(log).toContain('[wrong] This channel is left out: "senderPolicy" must be one of')
  // Its library was loaded before that is known.
  expect(log).toContain('[empty] This channel is left out: these fields are missing: clientId, clientSecret')
  expect(log).not.toContain('very-secret')
})

test('channels and engine can run in one process, which also runs commands of the shell', async () => {
  const folder = join(homedir(), '.orvan/channels')
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, 'tele-allowlist.json'), '["7"]')
  await startHost('serve')
  model.answers = [{ text: 'I look.', ...runs('printf 4711') }, { text: 'It says so.' }]
  expect(await say('what does it print?')).toContain('<code>printf 4711</code>')
  const answered = telegram.sent.length
  telegram.write({ text: '/approve' })
  await expect.poll(() => telegram.sent.slice(answered).map(({ text }) => text)).toContain('It says so.')
  // What the fixed phrases don't cover, the model is asked.
  model.answers = [
    { text: '```json\n{"intent": "remember", "confidence": 0.9, "memory": "We drink tea"}\n```' },
  ]
  expect(await say('Please remember that we drink tea')).toBe('Channel memory updated.')
  expect(await say('/channel-memory')).toBe('We drink tea')
  expect(await say('!echo $((40 + 2)); exit 3')).toBe(
    '$ echo $((40 + 2)); exit 3\n\n<pre><code>42</code></pre>\n\nExit code: 3',
  )
  // The rule `Bash(rm *)` from the settings holds for commands typed in the chat, too. The
  // apostrophe comes escaped because the bot sends HTML.
  expect(await say('!rm -rf /')).toBe('Shell command failed: The user&#39;s permission rules forbid this.')
  model.answers = [{ text: 'Never finished', delay: 60_000 }]
  const [asked, sent] = [model.requests.length, telegram.sent.length]
  telegram.write({ text: 'a long task' })
  await expect.poll(() => model.requests.length).toBe(asked + 1)
  await endHost()
  // `toMatchObject` also compares the length of the array, so exactly one message may come for the
  // interrupted turn.
  expect(telegram.sent.slice(sent)).toMatchObject([{ text: expect.stringContaining('without an answer') }])
})
