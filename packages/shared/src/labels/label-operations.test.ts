/*
 * Changes the label tree of a temporary workspace and takes deleted labels off its sessions. Each
 * operation loads the tree from disk and saves it again, so results are read back through
 * `getLabel` and `listLabels`. The first load seeds the default tree, and the tests build on its
 * ids, such as `development` with `code`, `bug` and `automation` below it. Sessions are rewritten
 * in the background, so their labels are awaited.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { sessionPersistenceQueue } from '../sessions/persistence-queue'
import { createSession, loadSession } from '../sessions/session-store'
import { getLabel, listLabels, listLabelsFlat } from './label-file'
import {
  createLabel,
  deleteLabel,
  ensureLabelsExist,
  moveLabel,
  reorderLabels,
  stripLabelFromSessions,
  updateLabel,
} from './label-operations'

let root: string
beforeEach(() => void (root = mkdtempSync(join(tmpdir(), 'label-operations-'))))
// A session write may still be under way here; the retries get past a folder that is busy or not
// yet empty.
afterEach(() => rmSync(root, { recursive: true, maxRetries: 3 }))

const ids = (parentId?: string) =>
  (parentId ? getLabel(root, parentId)!.children! : listLabels(root)).map((label) => label.id)

test('a new label gets an id of its own, and its place in the tree', () => {
  const names = ['Bug', 'Bug', `${'a'.repeat(29)} b`, '错误', '错误']
  // `bug` is taken by the default tree, so counting starts at 2. The third name would give 31
  // characters; it is cut, and no hyphen is left at the end. Names without ASCII letters or digits
  // fall back to `label`.
  expect(names.map((name) => createLabel(root, { name }).id)).toEqual([
    'bug-2',
    'bug-3',
    'a'.repeat(29),
    'label',
    'label-2',
  ])
  createLabel(root, { name: 'Crash', parentId: 'bug', valueType: 'number' })
  expect(getLabel(root, 'bug')!.children).toEqual([{ id: 'crash', name: 'Crash', valueType: 'number' }])
  expect(updateLabel(root, 'crash', { valueType: '' })).toEqual({ id: 'crash', name: 'Crash' })
})

test('labels that entries name are created when they are missing, once', () => {
  const entries = ['bug', 'due-date::2026-01-05', 'My Label', 'a--b', 'due-date']
  // `My Label` is no valid id and comes back as it was, without a label being made. `a--b` is
  // valid, but the name made from it gives the slug `a-b`, so the entry is rewritten.
  const made = ['bug', 'due-date::2026-01-05', 'My Label', 'a-b', 'due-date']
  expect(ensureLabelsExist(root, entries)).toEqual(made)
  expect(getLabel(root, 'due-date')).toEqual({ id: 'due-date', name: 'Due Date', color: 'foreground/50' })
  const count = listLabelsFlat(root).length
  // `a--b` is still no id in the tree, so the second call has to find its label by name; otherwise
  // the count would grow.
  expect(ensureLabelsExist(root, entries)).toEqual(made)
  expect(listLabelsFlat(root)).toHaveLength(count)
  expect(ensureLabelsExist(root, ['日报', '日报::3'])).toEqual(['label', 'label::3'])
  expect(getLabel(root, 'label')!.name).toBe('日报')
})

test('siblings take a new order, and none is lost', () => {
  // The repeated id counts once, at its first place, and `bug`, which is not named, follows the
  // others.
  reorderLabels(root, 'development', ['automation', 'automation', 'code'])
  expect(ids('development')).toEqual(['automation', 'code', 'bug'])
  reorderLabels(root, null, ['project'])
  expect(ids()).toEqual(['project', 'development', 'content', 'priority'])
})

test('a label moves with its subtree, never into itself', () => {
  moveLabel(root, 'development', 'priority')
  expect(ids('priority')).toEqual(['development'])
  moveLabel(root, 'bug', null)
  expect(ids()).toEqual(['content', 'priority', 'project', 'bug'])

  // These calls throw before they save, even where the loaded tree has already been changed, so
  // the file must keep its exact text.
  const before = readFileSync(join(root, 'labels/config.json'), 'utf8')
  expect(() => moveLabel(root, 'priority', 'code')).toThrow(
    "Cannot move label 'priority' into its own descendant 'code'",
  )
  // A label is not among its own descendants, so this passes the first check; the label is then
  // taken out of the tree and can't be found as its own parent.
  expect(() => moveLabel(root, 'bug', 'bug')).toThrow("Target parent 'bug' not found")
  expect(() => createLabel(root, { name: 'x', parentId: 'nope' })).toThrow("Parent label 'nope' not found")
  expect(() => reorderLabels(root, null, ['code'])).toThrow("Invalid label ID for reorder: 'code'")
  expect(() => reorderLabels(root, 'bug', [])).toThrow("Parent label 'bug' has no children")
  expect(readFileSync(join(root, 'labels/config.json'), 'utf8')).toBe(before)
})

test('a deleted label goes with its family, from the sessions too', async () => {
  const { id } = await createSession(root, { labels: ['development', 'priority::3', 'bug::1', 'bug::2'] })
  // Just given, and not in the file yet.
  const session = loadSession(root, id)!
  // Stripping has to start from this queued state; working from the file would lose `project`.
  sessionPersistenceQueue.enqueue({ ...session, labels: [...session.labels!, 'project'] })
  // `development` and `bug` make two: the two `bug` entries count once, for they share an id
  // within one session.
  expect(deleteLabel(root, 'development')).toEqual({ stripped: 2 })
  expect(ids()).toEqual(['content', 'priority', 'project'])
  await vi.waitFor(() => expect(loadSession(root, id)?.labels).toEqual(['priority::3', 'project']))
  expect(deleteLabel(root, 'content')).toEqual({ stripped: 0 })
  expect(() => deleteLabel(root, 'content')).toThrow("Label 'content' not found")
  expect(stripLabelFromSessions(root, 'priority')).toBe(1)
  await vi.waitFor(() => expect(loadSession(root, id)?.labels).toEqual(['project']))
})
