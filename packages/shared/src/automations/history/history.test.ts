/*
 * Checks the automation history from the pure line compaction up to the store that appends, reads
 * and retries, and the event log where a link stands in its place. The store tests work on real
 * files, each in a new folder, because the store keeps its waiting entries in module-wide maps by
 * path; a shared folder would let one test's entries show up in another.
 */
import {
  appendFileSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmdirSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { AutomationEventPayload } from '../automation-events'
import { AutomationEventLogger } from '../events/event-log'
import { compactHistory } from './compact-history'
import { createPromptHistoryEntry, redactUrl } from './history-entry'
import {
  appendAutomationHistoryEntry,
  AUTOMATIONS_HISTORY_FILE,
  readAutomationHistory,
  readLastExecuted,
  writeWaitingHistory,
} from './history-store'

/**
 * The braces and escaped quotes inside the prompt would end a record too early if the search for
 * its closing brace did not skip strings.
 */
const line = (id: string, run = 0): string => JSON.stringify({ id, run, prompt: 'a } "b" {' })
const lines = (id: string, count: number): string[] =>
  Array.from({ length: count }, (_, run) => line(id, run))

test('a link in place of a log leads to no other file', async () => {
  const folder = mkdtempSync(join(homedir(), 'linked-'))
  const profile = join(folder, 'profile')
  writeFileSync(profile, 'export A=1\n')
  symlinkSync(profile, join(folder, AUTOMATIONS_HISTORY_FILE))
  symlinkSync(profile, join(folder, 'events.jsonl'))
  appendAutomationHistoryEntry(folder, { id: 'a', ts: 1, ok: true })
  const events = new AutomationEventLogger(folder)
  events.log('LabelAdd', { sessionName: '$(id)', timestamp: 1 } as AutomationEventPayload)
  events.writeNow()
  // When writeNow cannot open the file, the lines stay in the buffer, and the delayed flush tries
  // again after about 100 and 200 ms. The wait covers both tries.
  await new Promise((resolve) => setTimeout(resolve, 300))
  expect(readFileSync(profile, 'utf8')).toBe('export A=1\n')
})

test('the last runs of each automation stay, and the last of all', () => {
  const other = line('other')
  // Of 25 runs the five oldest go, while the single run of the other automation stays, though it
  // is older than all of them.
  expect(compactHistory([other, ...lines('a', 25)])).toEqual([other, ...lines('a', 25).slice(5)])
  const many = Array.from({ length: 1001 }, (_, index) => line(`m${index}`))
  expect(compactHistory(many)).toEqual(many.slice(1))
  // Exactly 1000 entries fit, so nothing changes and undefined tells the caller not to rewrite the
  // file.
  expect(compactHistory(many.slice(1))).toBeUndefined()
  // 60 automations with 20 runs each make 1200 lines, none over the limit per automation. The 61
  // last runs are taken first, then the 939 newest of the rest, and the old order is restored.
  const frequent = Array.from({ length: 60 }, (_, index) => lines(`f${index}`, 20)).flat()
  const kept = compactHistory([other, ...frequent])
  expect([kept?.length, kept?.[0], kept?.at(-1)]).toEqual([1000, other, frequent.at(-1)])
})

test.each([
  [`${line('a')} ${line('b')}`, [line('a'), line('b')]],
  [`${line('a')} and more`, [line('a')]],
  [`${line('a')}${line('b').slice(0, -5)}`, [line('a')]],
  [`more ${line('a')}`, []],
  ['[1]', []],
])('of the damaged line %s, whole records are saved', (damaged, expected) => {
  expect(compactHistory([line('first'), damaged])).toEqual([line('first'), ...expected])
})

test('a run is found again, also behind a line that was cut off', () => {
  const root = mkdtempSync(join(homedir(), 'workspace-'))
  const path = join(root, AUTOMATIONS_HISTORY_FILE)
  expect([readAutomationHistory(root, 'a'), readLastExecuted(root)]).toEqual([[], {}])
  writeFileSync(path, '')
  appendAutomationHistoryEntry(
    root,
    createPromptHistoryEntry('a', { sessionId: 's', prompt: 'x'.repeat(3000) }),
  )
  // A write that broke off leaves no newline; the next append has to put one in front, or its own
  // record would be lost in the damaged line.
  appendFileSync(path, '{"id":"a","prom')
  appendAutomationHistoryEntry(root, createPromptHistoryEntry('a', { error: 'No model', prompt: '' }))
  const [second, first] = readAutomationHistory(root, 'a', 50)
  expect(first).toMatchObject({ ok: true, sessionId: 's', prompt: 'x'.repeat(2000) })
  expect(second).toEqual({ id: 'a', ts: expect.any(Number), ok: false, error: 'No model' })
  expect(readAutomationHistory(root, 'a', 0)).toEqual([second])
  // The second run failed and has no prompt, so it does not count as an execution and the time of
  // the first one stands.
  expect(readLastExecuted(root)).toEqual({ a: first!.ts })
  // Three lines, the damaged one among them, and the empty text behind the last newline.
  expect(readFileSync(path, 'utf8').split('\n')).toHaveLength(4)
})

test('what could not be written is known all the same, and written as soon as it can be', () => {
  const root = mkdtempSync(join(homedir(), 'workspace-'))
  const path = join(root, AUTOMATIONS_HISTORY_FILE)
  // A folder in the file's place makes the append fail, so the entry waits in memory.
  mkdirSync(path)
  appendAutomationHistoryEntry(root, { id: 'a', ts: 1, ok: false })
  expect(readAutomationHistory(root, 'a')).toHaveLength(1)
  rmdirSync(path)
  writeWaitingHistory(root)
  expect(readFileSync(path, 'utf8')).toContain('"ts":1')
  appendAutomationHistoryEntry(root, { id: 'a', ts: 2, ok: true })
  expect(readAutomationHistory(root, 'a')).toHaveLength(2)
  // Each entry is there once and in order: what was written has left the waiting list before the
  // second append.
  expect(readFileSync(path, 'utf8').match(/"ts":\d/g)).toEqual(['"ts":1', '"ts":2'])
})

test('an address is shown without what may be secret', () => {
  expect(redactUrl('https://me:pw@hook.example:8443/services/T0001/B0002?key=1#x')).toBe(
    'https://hook.example:8443/services/T0001...',
  )
  expect(redactUrl('$LUMET_WH_URL')).toBe('$LUMET_WH_URL...')
})
