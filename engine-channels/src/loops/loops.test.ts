/*
 * Tests loops from the cron expression to the answer in the chat. The scheduler tests run a real
 * store on a temporary file against a fake channel, and move the clock by hand between ticks. The
 * later tests send messages through a recording channel, or run a loop's prompt on it directly.
 * Store, path and clock are shared variables that are set afresh before each test.
 */
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { aRecordingChannel } from '../testing/recording-channel'
import { anEnvelope } from '../testing/try-channel'
import { ChannelLoopSkippedError } from '../turns/skipped-error'
import { nextFireTime, validateCron } from './cron-times'
import { createLoopController } from './loop-controller'
import { ChannelLoopScheduler } from './loop-scheduler'
import { ChannelLoopStore } from './loop-store'

const target = { channelName: 'bot', senderId: 'ann', chatId: 'chat', isGroup: false }
const every5 = '*/5 * * * *'

let store: ChannelLoopStore
let path: string
let now: Date
beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // Only Date is faked. Timeouts stay real, as `tick`, `vi.waitFor` and the loops' own time limit
  // need them to elapse.
  vi.useFakeTimers({ toFake: ['Date'] })
  // The tests begin at 10:02, so a loop for every five minutes is first due at 10:05.
  setTime(10, 2)
  path = join(mkdtempSync(join(tmpdir(), 'loops-')), 'loops.json')
  // Ids count up from l1 in each test, which lets the tests name them in commands and messages.
  let lastId = 0
  store = new ChannelLoopStore(path, () => `l${++lastId}`)
  // Vitest calls the returned function after each test.
  return () => {
    vi.useRealTimers()
    vi.restoreAllMocks()
  }
})

function setTime(hours: number, minutes: number, day = 1) {
  // Months count from zero, so 5 is June. The time is local, like the times in the cron
  // expressions.
  now = new Date(2026, 5, day, hours, minutes)
  vi.setSystemTime(now)
}

/**
 * Gives nothing when the target already has ten loops, hence the `!` where a test uses the result.
 */
const addLoop = (fields = {}) =>
  store.createForTarget(
    {
      channelName: 'bot',
      target,
      cwd: '/work',
      cron: every5,
      prompt: 'go',
      recurring: true,
      createdBy: 'Ann',
      ...fields,
    },
    10,
  )

/**
 * `run` decides how each loop's prompt ends. Schedulers made within one test share the store, so a
 * second one finds what the first left behind.
 */
function aScheduler(run: () => Promise<string>) {
  const runLoopPrompt = vi.fn(run)
  const pushProactive = vi.fn(async (_target: object, _text: string) => {})
  const scheduler = new ChannelLoopScheduler({
    store,
    channels: new Map([['bot', { runLoopPrompt, pushProactive }]]),
    nextFireTime,
  })
  const tick = async () => {
    await scheduler.tick()
    // A tick doesn't wait for what it starts.
    await new Promise((resolve) => setTimeout(resolve, 5))
  }
  return { scheduler, runLoopPrompt, pushProactive, tick }
}

test('expressions have five fields and fire some day', () => {
  validateCron('0 9 * * 1-5')
  // The fifth has the right form but means 30 February, a day that never comes.
  for (const wrong of ['@daily', '2030-01-01T00:00:00', '* * * * * *', '0 0 30 2 *', 'x'])
    expect(() => validateCron(wrong), wrong).toThrow()
})

test('loops that were missed run in the order in which they were due', async () => {
  // The loop that is due later is stored first, so the order of storage can't make this test pass.
  await addLoop({ cron: '5 6 * * *', prompt: 'list' })
  await addLoop({ cron: '0 6 * * *', prompt: 'plan' })
  const { tick, runLoopPrompt } = aScheduler(async () => '')
  // Both loops were made after six on 1 June, so they are first due on the 2nd, at 06:05 and
  // 06:00. At 08:00 one tick finds both missed.
  setTime(8, 0, 2)
  await tick()
  const prompts = runLoopPrompt.mock.calls.map((call) => (call as unknown as [{ prompt: string }])[0].prompt)
  expect(prompts).toEqual(['plan', 'list'])
})

test('a loop runs when it is due, once for all that it missed', async () => {
  await addLoop()
  const { tick, runLoopPrompt } = aScheduler(async () => 'x'.repeat(600))
  await tick()
  expect(runLoopPrompt).not.toHaveBeenCalled()
  setTime(10, 5)
  await tick()
  // The second tick at the same minute must not run the loop again.
  await tick()
  // Almost two days of due times have gone by, yet they add just one run, which makes two in all.
  setTime(9, 0, 3)
  await tick()
  await tick()
  expect(runLoopPrompt).toHaveBeenCalledTimes(2)
  expect(await store.list()).toMatchObject([
    { lastStatus: 'ok', runCount: 2, lastResultPreview: 'x'.repeat(500), lastFinishedAt: now.toISOString() },
  ])
  // Somebody puts the clock back.
  setTime(8, 0)
  // The clock now stands before both earlier runs. One more run is expected, and none from the
  // second tick.
  await tick()
  await tick()
  expect(runLoopPrompt).toHaveBeenCalledTimes(3)
})

test('a chat is told when a loop begins to fail, and when five failures in a row end it; a skipped run counts for nothing', async () => {
  await addLoop()
  await addLoop({ recurring: false, prompt: 'once' })
  // At 10:05 both loops use up one skip each. Everything after that fails with "broken".
  const outcomes: Error[] = [new ChannelLoopSkippedError('later'), new ChannelLoopSkippedError('later')]
  const { tick, pushProactive } = aScheduler(async () => {
    throw outcomes.shift() ?? new Error('broken')
  })
  // Loop l2 fails at 10:10 and ends, as it is not recurring. Loop l1 fails from 10:10 to 10:30,
  // five times, and is disabled, so the tick at 10:35 starts nothing.
  for (let minute = 5; minute <= 35; minute += 5) {
    setTime(10, minute)
    await tick()
  }
  expect(await store.list()).toMatchObject([
    { enabled: false, runCount: 5, consecutiveFailures: 5, lastError: 'broken' },
    { enabled: false, runCount: 1, lastStatus: 'error' },
  ])
  // The second, third and fourth failures of l1 are not announced.
  expect(pushProactive.mock.calls).toEqual([
    [target, 'Loop l1 failed: broken\n\ngo'],
    [target, 'Loop l2 failed, and does not run again: broken\n\nonce'],
    [target, 'Loop l1 failed, and does not run again: broken\n\ngo'],
  ])
})

test('five loops run at a time, and a stopped scheduler wants no answers', async () => {
  for (let i = 0; i < 7; i++) await addLoop()
  let end = (_answer: string) => {}
  // All runs wait for this one promise, so the first five still occupy their places at the second
  // tick.
  const answer = new Promise<string>((resolve) => (end = resolve))
  const { scheduler, tick, runLoopPrompt } = aScheduler(() => answer)
  setTime(10, 5)
  await tick()
  await tick()
  expect(runLoopPrompt).toHaveBeenCalledTimes(5)
  // The scheduler hands this callback over with each run; a run can ask it whether its answer is
  // still wanted.
  const { shouldContinue } = runLoopPrompt.mock.calls[0]!.at(1) as unknown as {
    shouldContinue: () => Promise<boolean>
  }
  expect(await shouldContinue()).toBe(true)
  scheduler.stop()
  expect(await shouldContinue()).toBe(false)
  // Lets the waiting runs finish.
  end('')
})

test.each(['killed', 'stopped'])('a single run that was cut off comes at the next start: %s', async (how) => {
  setTime(9, 59)
  // Due at 10:00 on 1 June, a minute after it is made. The expression would not match again for a
  // year, so the second scheduler has to pick up the interrupted run.
  await addLoop({ cron: '0 10 1 6 *', recurring: false })
  setTime(10, 0)
  let fail = (_error: Error) => {}
  // When "killed", this promise never settles, so the store hears nothing of an end, just as when
  // the process dies.
  const first = aScheduler(() => new Promise((_resolve, reject) => (fail = reject)))
  await first.tick()
  if (how === 'stopped') {
    first.scheduler.stop()
    fail(new ChannelLoopSkippedError('stopped'))
    // The next scheduler may start only when the store has noted the end of the first run;
    // otherwise this case would be the same as "killed".
    await vi.waitFor(async () => expect((await store.list())[0]?.runningSince).toBeUndefined())
  }
  const { scheduler } = aScheduler(async () => 'Call Ann')
  scheduler.start()
  // The run that succeeds also disables the loop, since it was to run once.
  await vi.waitFor(async () =>
    expect(await store.list()).toMatchObject([{ enabled: false, lastResultPreview: 'Call Ann' }]),
  )
  scheduler.stop()
})

test('a damaged loop does not keep the others from running, and a damaged file is not written over', async () => {
  await addLoop()
  const loops = JSON.parse(readFileSync(path, 'utf8')) as object[]
  // The first entry has an id and nothing else. It is left out of the list, while the good one
  // stays.
  writeFileSync(path, JSON.stringify([{ id: 'x' }, ...loops]))
  expect(await store.list()).toHaveLength(1)
  // This is no JSON at all, so adding a loop has to fail instead of replacing the file with a new
  // one.
  writeFileSync(path, '{')
  await expect(addLoop()).rejects.toThrow('fix or delete the file')
})

test('a chat makes, lists and cancels its loops, and gets their answers', async () => {
  const { channel, bridge } = aRecordingChannel({}, { loopController: createLoopController(store) })
  const say = async (text: string, senderId = 'ann') => {
    await channel.handleInbound(anEnvelope({ text, senderId }))
    return channel.sent.at(-1)
  }
  expect(await say('/loop')).toMatch(/^Usage: \/loop add/)
  expect(await say(`/loop add ${every5} go`)).toBe('Usage: /loop add "<cron>" <prompt>')
  expect(await say('/loop add "0 0 30 2 *" go')).toBe('Invalid cron expression: it never fires')
  // Curly quotes, as phones type them, are accepted. The line break and spaces in the prompt show
  // up as one space in the list below.
  expect(await say(`/loop add “${every5}” say\n  hi`)).toBe(`Loop l1: ${every5}`)
  expect(await say('/loop list')).toBe(
    `l1 ${every5} enabled last=never next=${new Date(2026, 5, 1, 10, 5).toISOString()} runs=0 say hi`,
  )
  // Another sender hears that there is no such loop, not that it is somebody else's.
  expect(await say('/loop cancel l1', 'bob')).toBe('No loop l1.')

  const [loop] = await store.list()
  // At 10:02 the last due time of this expression is 10:00, which is what the prompt names.
  expect(await channel.runLoopPrompt(loop!, { timeoutMs: 1000 })).toMatch(
    /^Answer to \[Loop "say hi" created by Ann\].*\n\nsay hi\n\nThis was due at Mon Jun 01 2026 10:00:00/,
  )
  expect(channel.sent.at(-1)).toMatch(/^Answer to \[Loop/)
  // The agent never answers now, so the limit of 10 ms ends the run, and the session's prompt must
  // be cancelled with it.
  bridge.answer = () => new Promise(() => {})
  await expect(channel.runLoopPrompt(loop!, { timeoutMs: 10 })).rejects.toThrow('loop timed out')
  expect(bridge.cancelled).toEqual(['session-1'])
  expect(await say('/loop CANCEL l1')).toBe('Cancelled loop l1.')
  // These bring the target to the limit of ten that createLoop sets, so the next one is refused.
  for (let i = 0; i < 10; i++) await addLoop()
  expect(await say(`/loop add "${every5}" more`)).toMatch(/^Too many loops/)
})

test('a message that comes while a loop runs waits, and costs nobody the answer', async () => {
  const { channel, bridge } = aRecordingChannel({}, { loopController: createLoopController(store) })
  let end = (_answer: string) => {}
  // The loop's prompt is known by its heading and is held back until `end`; ordinary messages are
  // answered at once.
  bridge.answer = ({ text }) =>
    text.startsWith('[Loop') ? new Promise((resolve) => (end = resolve)) : Promise.resolve(`Re: ${text}`)
  const run = channel.runLoopPrompt((await addLoop())!)
  // The loop must have the session before the message arrives, or there would be nothing to wait
  // for.
  await vi.waitFor(() => expect(channel.activePrompts.size).toBe(1))
  const message = channel.handleInbound(anEnvelope({ text: 'hello' }))
  // Gives the message time to push in, if it could, before the loop's answer comes.
  await new Promise((resolve) => setTimeout(resolve, 5))
  end('Call Ann')
  await Promise.all([run, message])
  expect(channel.sent).toEqual(['Call Ann', 'Re: hello'])
})

test('a loop whose owner may not write any more is disabled', async () => {
  const { channel } = aRecordingChannel(
    { senderPolicy: 'allowlist', allowedUsers: ['bob'] },
    { loopController: createLoopController(store) },
  )
  // The loop belongs to ann, while the list allows only bob.
  const loop = await addLoop()
  await expect(channel.runLoopPrompt(loop!)).rejects.toThrow('no longer authorized')
  expect(await store.list()).toMatchObject([{ enabled: false }])
})
