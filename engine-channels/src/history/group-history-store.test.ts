/*
 * Takes one store through trimming, eviction, a damaged line and clearing, counting the lines of
 * its file to see when it is rewritten.
 */
import { appendFileSync, mkdtempSync, readFileSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { GroupHistoryStore } from './group-history-store'

const entry = (text: string) => ({ senderId: 'ann', senderName: 'Ann', text, timestamp: 1 })

test('a history keeps the last messages of the chats that spoke last, and cleans its file up', () => {
  const path = join(mkdtempSync(join(tmpdir(), 'history-')), 'h.jsonl')
  const store = new GroupHistoryStore(path, { maxKeys: 2, compactAfterRecords: 6 })
  const lines = () => readFileSync(path, 'utf8').trimEnd().split('\n').length
  for (const text of ['1', '2', '3']) store.record('a', entry(text), 2)
  store.record('b', entry('4'), 2)
  // The chat is trimmed to two when read, but the file still has all four lines.
  expect([store.size('a'), lines()]).toEqual([2, 4])
  appendFileSync(path, '{"type":"mess\n')
  store.record('a', entry('5'), 2)
  // The damaged line set off a clean-up: "3" and "5" of a, and "4" of b.
  expect(lines()).toBe(3)
  store.record('c', entry('6'), 2)
  // "b" had been silent for longest.
  expect([store.size('b'), store.size(), lines()]).toEqual([0, 2, 3])
  // Five are asked for, but only two were kept.
  expect(store.drain('a', 5).map(({ text }) => text)).toEqual(['3', '5'])
  expect(store.drain('a', 5)).toEqual([])
  store.clearAll()
  expect([readFileSync(path, 'utf8'), statSync(path).mode & 0o777]).toEqual(['', 0o600])
})
