/*
 * Runs the automation system against real workspace folders and checks what it makes of changes,
 * schedules, failures and restarts. Tests write `automations.json`, start a system, change the
 * session `s` or move a fake clock, and then look at the collected prompts, the event log, the
 * history or the retry queue. A restart is played by disposing of one system and starting another
 * on the same folder, so what the second one knows comes from the files. `root`, `system` and
 * `prompts` are shared by the helpers and begin afresh for each test, apart from `system`, which
 * `start` replaces.
 */
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  truncateSync,
  writeFileSync,
} from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { AutomationSystem, type SessionMetadataSnapshot } from './automation-system'
import { EVENT_LOG_MAX_BYTES } from './events/event-log'
import type { PendingPrompt } from './events/pending-prompts'
import { appendAutomationHistoryEntry, readAutomationHistory } from './history/history-store'
import { onStorageProblem } from '../utils/storage-problems'
import { readRetryQueue } from './webhooks/retry-queue'

let root: string
let system: AutomationSystem | undefined
let prompts: PendingPrompt[]

beforeEach(() => {
  root = mkdtempSync(join(homedir(), 'workspace-'))
  prompts = []
})
// Also runs after tests that disposed of their system themselves, so a second `dispose` must do no
// harm. Real timers come back here, even when an expectation failed halfway.
afterEach(() => {
  void system?.dispose()
  vi.useRealTimers()
})

/**
 * A string goes into the file as it is, which lets a test write damaged JSON; an object is wrapped
 * as the automations of a version 2 file.
 */
const write = (automations: object | string): void =>
  writeFileSync(
    join(root, 'automations.json'),
    typeof automations === 'string' ? automations : JSON.stringify({ version: 2, automations }),
  )
/**
 * Replaces `system` without ending the former one, so a test that plays a restart has to dispose
 * of that first.
 */
const start = (): AutomationSystem =>
  (system = new AutomationSystem({
    workspaceRootPath: root,
    workspaceId: 'w',
    enableScheduler: true,
    // Prompts are collected instead of being run, in the order in which they become ready.
    onPromptsReady: (ready) => void prompts.push(...ready),
  }))
const update = (metadata: SessionMetadataSnapshot) => system!.updateSessionMetadata('s', metadata)
const say = (prompt: string): object => ({ type: 'prompt', prompt })
const readEvents = () =>
  readFileSync(join(root, 'events.jsonl'), 'utf8')
    .trim()
    .split('\n')
    .map((line) => JSON.parse(line) as { type: string; data: Record<string, unknown> })

test('a change of a session becomes events, which set prompts off and are written down', async () => {
  write({
    LabelAdd: [
      { id: 'a', labels: ['from-$LUMET_LABEL'], actions: [say('Look at @crm: $LUMET_LABEL'), say('Two')] },
      { id: 'b', matcher: '^never$', actions: [say('No')] },
    ],
    SessionStatusChange: [{ id: 'c', name: 'Done', permissionMode: 'ask', actions: [say('Well done')] }],
  })
  start()
  system!.setInitialSessionMetadata('s', { labels: ['due::1'], sessionStatus: 'todo' })
  await update({ labels: ['due::1'], sessionName: 'New name' })
  // `isFlagged: false` after no value at all is no change, so `FlagChange` is missing from the
  // list.
  expect(await update({ labels: ['due::2'], isFlagged: false, sessionStatus: 'done' })).toEqual([
    'LabelAdd',
    'LabelRemove',
    'SessionStatusChange',
  ])
  // The first prompt belongs to the update before. Of the two automations for `LabelAdd` only `a`
  // runs, as `^never$` does not match the label `due::2`.
  expect(prompts).toMatchObject([
    { matcherId: 'c', automationName: 'Done', permissionMode: 'ask' },
    { matcherId: 'a', automationName: 'crm: prompt', mentions: ['crm'], labels: ['from-due::2'] },
    { matcherId: 'a', prompt: 'Two' },
    { matcherId: 'c', prompt: 'Well done' },
  ])
  void system!.dispose()
  // After the end this change must leave no trace: the log below has just the four earlier events.
  await update({ sessionStatus: 'todo' })
  expect(
    readEvents().map(({ type, data }) => [type, data.label ?? `${data.oldState}>${data.newState}`]),
  ).toEqual([
    ['SessionStatusChange', 'todo>'],
    ['LabelAdd', 'due::2'],
    ['LabelRemove', 'due::1'],
    ['SessionStatusChange', '>done'],
  ])
})

test('updates that overlap report a change once, and an event that sets itself off comes to an end', async () => {
  write({ FlagChange: [{ id: 'f', actions: [say('Again')] }] })
  start()
  // The second update begins before the first is done. It has to compare with the state that the
  // first one leaves, or the same change would count twice.
  await Promise.all([1, 2].map(() => update({ isFlagged: true })))
  expect(prompts).toHaveLength(1)
  // Begins with `false` after the `true` above, so all twenty updates are real changes. With the
  // first one that makes 21 events, of which ten get through.
  for (let i = 0; i < 20; i++) await update({ isFlagged: i % 2 === 1 })
  expect(prompts).toHaveLength(10)
  const error = expect.stringContaining('Too many FlagChange events') as string
  // The events beyond the limit leave a single entry in the history, not one each.
  expect(readAutomationHistory(root, 'f')).toEqual([expect.objectContaining({ ok: false, error })])
})

test('a condition asks for the chat as it is, also for what the event does not tell', async () => {
  const isFlagged = { condition: 'state', field: 'isFlagged', value: true }
  const status = { condition: 'state', field: 'sessionStatus' }
  const conditions = {
    flagged: isFlagged,
    plain: { condition: 'not', conditions: [isFlagged] },
    open: { ...status, value: 'todo' },
    done: { ...status, not_value: 'todo' },
  }
  const LabelAdd = Object.entries(conditions).map(([id, condition]) => ({
    id,
    conditions: [condition],
    actions: [say(id)],
  }))
  write({ LabelAdd })
  start()
  // No initial metadata was set, so `bug` counts as added. At that moment the chat is open and not
  // flagged, which fits `plain` and `open`.
  await update({ labels: ['bug'], sessionStatus: 'todo' })
  // Only `code` is new here. Status and flag change in the same update, and the conditions already
  // see the new values, which fits `flagged` and `done`.
  await update({ labels: ['bug', 'code'], sessionStatus: 'done', isFlagged: true })
  expect(prompts.map(({ prompt }) => prompt)).toEqual(['plain', 'open', 'flagged', 'done'])
})

test('an automation that was copied together with its id gets one of its own', () => {
  const copied = { id: 'f', actions: [say('Look')] }
  write({ FlagChange: [copied, copied], LabelAdd: [copied] })
  start()
  // Read from the disk, since the new ids must be in the file and not just in memory.
  const { automations } = JSON.parse(readFileSync(join(root, 'automations.json'), 'utf8')) as {
    automations: Record<string, { id: string }[]>
  }
  const ids = Object.values(automations).flatMap((matchers) => matchers.map(({ id }) => id))
  // The first holder keeps `f`, and the two copies get ids that differ from it and from each
  // other.
  expect([ids[0], new Set(ids).size]).toEqual(['f', 3])
})

test('a damaged automation costs only itself, and a damaged file changes nothing', () => {
  // Two entries are damaged, one by an empty list of actions and one by a pattern that is no
  // regular expression.
  write({
    FlagChange: [{ actions: [] }, { actions: [say('Fine')] }],
    LabelAdd: [{ matcher: '(', actions: [say('No')] }],
  })
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const { automations } = start().getConfig()
  expect(automations).toEqual({ FlagChange: [{ id: expect.any(String), actions: [say('Fine')] }] })
  // One warning covers both damaged entries.
  expect(warn).toHaveBeenCalledOnce()
  const file = readFileSync(join(root, 'automations.json'), 'utf8')
  // The damaged entries stay in the file and get ids too, so nothing that the user wrote is lost.
  expect(file.match(/"id"/g)).toHaveLength(3)

  // Broken JSON, a list instead of an object, and a list where the events should be. After each of
  // them the last good configuration stays in force.
  for (const damaged of ['{', '[]', '{"automations":[]}']) {
    write(damaged)
    expect(system!.reloadConfig()).toMatchObject({ success: false, automationCount: 0 })
    expect(system!.getConfig().automations).toEqual(automations)
  }
  write({ FlagChange: [{ id: 'x', actions: [say('One'), say('Two')] }] })
  // The count is of actions, not of automations: one automation with two prompts makes two.
  expect(system!.reloadConfig()).toEqual({ success: true, automationCount: 2, errors: [] })
})

test('schedules run at each full minute, whatever a webhook waits for', async () => {
  vi.useFakeTimers({ now: new Date('2026-07-01T10:15:42.300Z') })
  // A request that gets no answer, so a scheduler that waited for its webhooks would stop after
  // the first minute.
  vi.stubGlobal('fetch', () => new Promise(() => {}))
  const nowhere = { type: 'webhook', url: 'http://nowhere.example' }
  write({ SchedulerTick: [{ id: 't', cron: '* * * * *', actions: [say('$LUMET_UTC_TIME'), nowhere] }] })
  start()
  // Leads to 10:15:59.3, just short of the full minute, so nothing has run yet.
  await vi.advanceTimersByTimeAsync(17_000)
  expect(prompts).toEqual([])
  // Leads to 10:18:04.3 and so past three full minutes. The slice takes the time of day out of the
  // time stamp.
  await vi.advanceTimersByTimeAsync(125_000)
  expect(prompts.map(({ prompt }) => prompt.slice(11, 19))).toEqual(['10:16:00', '10:17:00', '10:18:00'])
  vi.unstubAllGlobals()
})

test('a schedule that was due while no server ran is made up for once, if that was not long ago', async () => {
  const daily = { id: 'd', cron: '0 9 * * *', timezone: 'UTC', actions: [say('Daily')] }
  write({ SchedulerTick: [daily] })
  // Each round starts a new server at half a minute and runs it for 31 seconds, so it passes
  // exactly one full minute. The first stops at 08:59:01, before the schedule is due. The second
  // makes up for 09:00 at 09:04, the third finds it done, and the fourth makes up for the next
  // day's.
  for (const [now, expected] of [
    ['2026-07-01T08:58:30Z', 0],
    ['2026-07-01T09:03:30Z', 1],
    ['2026-07-01T09:04:30Z', 1],
    ['2026-07-02T09:03:30Z', 2],
  ] as const) {
    vi.useFakeTimers({ now: new Date(now) })
    start()
    await vi.advanceTimersByTimeAsync(31_000)
    void system!.dispose()
    expect(prompts).toHaveLength(expected)
  }
  // What was made up for does not count as missed, so the history has no entry.
  expect(readAutomationHistory(root, 'd')).toEqual([])

  const weekdays = [{ condition: 'time', weekday: ['mon', 'tue', 'wed', 'thu', 'fri'] }]
  // Made up for on Saturday by the conditions of Friday, when it was due.
  const late = {
    id: 'l',
    cron: '58 23 * * *',
    timezone: 'UTC',
    conditions: weekdays,
    actions: [say('On $LUMET_LOCAL_DATE')],
  }
  write({ SchedulerTick: [late] })
  // The first round ends before 23:58 on Friday, the second begins after midnight on Saturday, and
  // the third shows that the prompt does not come again.
  for (const now of ['2026-07-03T23:56:30Z', '2026-07-04T00:02:30Z', '2026-07-04T00:03:30Z']) {
    vi.setSystemTime(now)
    start()
    await vi.advanceTimersByTimeAsync(31_000)
    void system!.dispose()
  }
  // The first two prompts are from the daily schedule above. Date and `dueAt` are those of Friday
  // 23:58, not of the minute in which the prompt was sent; months count from 0, so 6 is July.
  expect(prompts.slice(2)).toMatchObject([{ prompt: 'On 2026-07-03', dueAt: Date.UTC(2026, 6, 3, 23, 58) }])

  // After a long time away, the history tells of the last one that was missed.
  write({
    SchedulerTick: [
      { ...daily, conditions: weekdays },
      { ...daily, id: 'off', enabled: false },
      { ...daily, id: 'hourly', cron: '30 * * * *', name: 'Hourly' },
    ],
  })
  const told = vi.fn()
  const stopListening = onStorageProblem(told)
  // A Sunday. With the weekday condition the last time that the daily schedule was due is Friday,
  // 10 July, at 09:00.
  vi.setSystemTime('2026-07-12T12:00:30Z')
  start()
  await vi.advanceTimersByTimeAsync(91_000)
  // The listener is not tied to the system, so disposing of that would not take it away.
  stopListening()
  // `Daily` comes from the prompt, as the automation has no name. Neither the one that is switched
  // off nor the hourly one is told of.
  expect(told).toHaveBeenLastCalledWith({ kind: 'missed', names: ['Daily'] })
  expect(prompts).toHaveLength(3)
  expect(readAutomationHistory(root, 'd')).toMatchObject([{ ok: false, ts: Date.UTC(2026, 6, 10, 9) }])
  expect(readAutomationHistory(root, 'off')).toEqual([])
})

test('a schedule whose webhook has just gone out when the server is killed is not made up for', async () => {
  vi.useFakeTimers({ now: new Date('2026-07-01T08:59:30Z') })
  const killed = mkdtempSync(join(homedir(), 'killed-'))
  // Copies the workspace at the moment when the request goes out. The copy is what a server killed
  // right then would leave on the disk.
  const request = vi.fn(() => {
    cpSync(root, killed, { recursive: true })
    return new Promise(() => {})
  })
  vi.stubGlobal('fetch', request)
  const actions = [say('Daily'), { type: 'webhook', url: 'http://there.example' }]
  write({ SchedulerTick: [{ id: 'd', cron: '0 9 * * *', timezone: 'UTC', actions }] })
  // Tells the system that the minute 08:59 has been dealt with, so 09:00 is the next one.
  writeFileSync(join(root, 'events.jsonl'), '{"type":"SchedulerTick","time":"2026-07-01T08:59:00Z"}\n')
  start()
  await vi.advanceTimersByTimeAsync(31_000)
  void system!.dispose()
  // The second system works on the copy and knows nothing of the first beyond its files. It runs
  // past 09:01, and neither the prompt nor the request may come a second time.
  root = killed
  start()
  await vi.advanceTimersByTimeAsync(61_000)
  expect([prompts.length, request.mock.calls.length]).toEqual([1, 1])
  vi.unstubAllGlobals()
})

test('a workspace whose folder is away neither works nor comes back as an empty one', async () => {
  vi.useFakeTimers()
  write({ SchedulerTick: [{ id: 't', cron: '* * * * *', actions: [say('Work')] }] })
  start()
  // The folder goes away while the scheduler runs; two full minutes pass without a prompt.
  rmSync(root, { recursive: true })
  await vi.advanceTimersByTimeAsync(120_000)
  expect(prompts).toEqual([])
  void system!.dispose()
  start()
  // A run may end there that had begun before.
  const end = (ts: number): void => appendAutomationHistoryEntry(root, { id: 't', ts, ok: true })
  // The entry cannot be written yet, and the attempt must not create the folder, or the workspace
  // would come back empty.
  end(1)
  expect(existsSync(root)).toBe(false)
  mkdirSync(root)
  end(2)
  // The first entry was held back and is written together with the second, once the folder is
  // there again.
  expect(readFileSync(join(root, 'automations-history.jsonl'), 'utf8').match(/"ts":./g)).toHaveLength(2)
})

test('the history tells what was due while the workspace was out of reach', async () => {
  vi.useFakeTimers({ now: new Date('2026-07-01T08:58:30Z') })
  write({ SchedulerTick: [{ id: 'd', cron: '0 9 * * *', timezone: 'UTC', actions: [say('Daily')] }] })
  start()
  renameSync(root, `${root}-away`)
  // Goes on to 09:28:30, so 09:00 passes while the folder is away. When it returns, that is too
  // long ago to be made up for, and the schedule is entered as missed instead.
  await vi.advanceTimersByTimeAsync(30 * 60_000)
  renameSync(`${root}-away`, root)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(prompts).toEqual([])
  expect(readAutomationHistory(root, 'd')).toMatchObject([{ ok: false, ts: Date.UTC(2026, 6, 1, 9) }])
})

test('what another computer did with the workspace meanwhile is not done again', async () => {
  vi.useFakeTimers({ now: new Date('2026-07-01T08:58:30Z') })
  write({ SchedulerTick: [{ id: 'd', cron: '0 9 * * *', timezone: 'UTC', actions: [say('Daily')] }] })
  start()
  renameSync(root, `${root}-away`)
  await vi.advanceTimersByTimeAsync(5 * 60_000)
  // Stands for another computer that ran the schedules up to 09:02, and so past 09:00. Without
  // this line the prompt would be made up for, as a gap of a few minutes is short enough.
  writeFileSync(
    join(`${root}-away`, 'events.jsonl'),
    '{"type":"SchedulerTick","time":"2026-07-01T09:02:00Z"}\n',
  )
  renameSync(`${root}-away`, root)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(prompts).toEqual([])
})

test('a full event log makes room for the next one, and stays beside it', async () => {
  write({})
  writeFileSync(join(root, 'events.jsonl'), '')
  // Stretches the empty file to the full size without writing that much.
  truncateSync(join(root, 'events.jsonl'), EVENT_LOG_MAX_BYTES)
  start()
  await update({ isFlagged: true })
  // The line may not be there at once, so the log is read again until it is. The new file holds
  // just the new event.
  await vi.waitFor(() => expect(readEvents()).toMatchObject([{ type: 'FlagChange' }]))
  expect(statSync(join(root, 'events.jsonl.1')).size).toBe(EVENT_LOG_MAX_BYTES)
})

test('the owner of a system hears of webhooks and of lines that could not be written', async () => {
  vi.stubGlobal('fetch', () => Promise.resolve(new Response('Fine')))
  write({ FlagChange: [{ id: 'f', actions: [{ type: 'webhook', url: 'http://there.example' }] }] })
  // A folder in the place of the log makes each attempt to write a line fail.
  mkdirSync(join(root, 'events.jsonl'))
  const [onWebhookResults, onEventLost] = [vi.fn(), vi.fn()]
  const options = { workspaceRootPath: root, workspaceId: 'w', onWebhookResults, onEventLost }
  // Built without `start`, as it needs two other callbacks and no scheduler. It is still put into
  // `system`, so that it is disposed of after the test.
  system = new AutomationSystem(options)
  await update({ isFlagged: true })
  expect(onWebhookResults).toHaveBeenCalledExactlyOnceWith([expect.objectContaining({ statusCode: 200 })])
  const line = expect.stringContaining('"FlagChange"') as string
  await vi.waitFor(() => expect(onEventLost).toHaveBeenCalledExactlyOnceWith([line], expect.any(Error)))
  vi.unstubAllGlobals()
})

test('a webhook that waits for its answer is sent again after a kill, and not after an end that waited with it', async () => {
  // Gives no answer but fails when its signal is aborted, as a real `fetch` does. Otherwise
  // nothing could end the wait.
  const request = vi.fn(
    (_url: string, { signal }: RequestInit) =>
      new Promise<Response>((_, reject) =>
        signal!.addEventListener('abort', () => reject(signal!.reason as Error)),
      ),
  )
  vi.stubGlobal('fetch', request)
  write({ FlagChange: [{ id: 'f', actions: [{ type: 'webhook', url: 'http://there.example' }] }] })
  start()
  // Not awaited, since the request stays open until the system is disposed of.
  void update({ isFlagged: true })
  await vi.waitFor(() => expect(request).toHaveBeenCalledOnce())
  // The entry is on the disk while the request is still open. A server that was killed now would
  // find it at its next start.
  expect(readRetryQueue(root)).toMatchObject([{ matcherId: 'f' }])
  // Awaited here, unlike elsewhere, because the end of the request has to be recorded before the
  // files are read.
  await system!.dispose()
  // After an orderly end the request is not kept for another try, since it may have reached its
  // target. The history says so instead.
  expect(readRetryQueue(root)).toEqual([])
  const error = expect.stringContaining('may have arrived') as string
  expect(readAutomationHistory(root, 'f')).toMatchObject([{ ok: false, webhook: { error } }])
  vi.unstubAllGlobals()
})
