/*
 * Drives the status operations on a temporary workspace and checks both the saved list and the
 * sessions that carry a status. Deleting and resetting only start the change of sessions, so the
 * tests wait until the session's header on disk shows it.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { readSessionHeader } from '../sessions/session-file'
import { getSessionFilePath } from '../sessions/session-folders'
import { createSession, listSessions } from '../sessions/session-store'
import { listStatuses } from './status-file'
import {
  createStatus,
  deleteStatus,
  reorderStatuses,
  resetToDefaults,
  updateStatus,
} from './status-operations'

let root: string
beforeEach(() => void (root = mkdtempSync(join(tmpdir(), 'status-operations-'))))
// Removal is tried again if the folder is busy or gets a new file meanwhile, as session changes
// may still be running.
afterEach(() => rmSync(root, { recursive: true, maxRetries: 3 }))

const create = (label: string) => createStatus(root, { label, category: 'open' })
const file = () => readFileSync(join(root, 'statuses/config.json'), 'utf8')
/**
 * Read from the header, because a listing would show the fallback even before the session is
 * changed.
 */
const storedStatus = (id: string) => readSessionHeader(getSessionFilePath(root, id))?.sessionStatus

test('a new status gets an id of its own from its label', () => {
  expect(existsSync(join(root, 'statuses/config.json'))).toBe(false)
  // The default list has the numbers 0 to 4, so the first new status gets 5.
  expect(create('In Progress')).toEqual({
    id: 'in-progress',
    label: 'In Progress',
    category: 'open',
    isFixed: false,
    isDefault: false,
    order: 5,
  })
  // A repeated label, one with spaces and punctuation, one of 40 letters that is cut to 30, and a
  // repeated one without ASCII letters or digits.
  const ids = ['Waiting', 'Waiting', '  Waiting on QA!! ', 'x'.repeat(40), '待审', '待审'].map(
    (label) => create(label).id,
  )
  expect(ids).toEqual(['waiting', 'waiting-2', 'waiting-on-qa', 'x'.repeat(30), 'status', 'status-2'])
  // Five defaults, "In Progress" and the six above.
  expect(listStatuses(root)).toHaveLength(12)
})

test('what a status may not lose is refused, and nothing is saved', () => {
  // Puts a file on disk, so that there is something to compare after the refusals.
  create('Waiting')
  const before = file()
  expect(() => updateStatus(root, 'todo', { category: 'closed' })).toThrow(
    'Cannot change category of fixed status',
  )
  expect(() => updateStatus(root, 'nope', {})).toThrow("Status 'nope' not found")
  expect(() => deleteStatus(root, 'done')).toThrow("Cannot delete fixed status 'done'")
  expect(() => deleteStatus(root, 'backlog')).toThrow(
    "Cannot delete default status 'backlog'. Modify it instead.",
  )
  // "done" has already got its new number in memory when "x" is refused; the unchanged file shows
  // that saving comes last.
  expect(() => reorderStatuses(root, ['done', 'x'])).toThrow('Invalid status ID: x')
  expect(file()).toBe(before)
  // Naming the category it already has is no change, so a fixed status accepts it.
  expect(updateStatus(root, 'todo', { category: 'open', label: 'Next' }).label).toBe('Next')
})

test('statuses left out of a new order keep their place number', () => {
  reorderStatuses(root, ['done', 'todo'])
  expect(listStatuses(root).map((status) => status.id)).toEqual([
    'backlog',
    'done',
    'todo',
    'needs-review',
    'cancelled',
  ])
})

test('sessions of a status that goes are moved to "todo"', async () => {
  create('Waiting')
  create('Blocked')
  const make = async (sessionStatus?: string) => (await createSession(root, { sessionStatus })).id
  const [waiting, blocked, done, plain] = [
    await make('waiting'),
    await make('blocked'),
    await make('done'),
    await make(),
  ]
  // The number is known at once, before the session itself has been rewritten.
  expect(deleteStatus(root, 'waiting')).toEqual({ migrated: 1 })
  await vi.waitFor(() => expect(storedStatus(waiting)).toBe('todo'))
  expect(storedStatus(blocked)).toBe('blocked')

  resetToDefaults(root)
  expect(listStatuses(root)).toHaveLength(5)
  await vi.waitFor(() => expect(storedStatus(blocked)).toBe('todo'))
  // "done" is in the default list and stays; a session that had no status isn't given one.
  expect([storedStatus(done), storedStatus(plain)]).toEqual(['done', undefined])
})

test('sessions with a status are listed where nothing can be written', async () => {
  const { id } = await createSession(root, { sessionStatus: 'done' })
  // A file in the folder's place refuses every write, as a read-only drive does.
  writeFileSync(join(root, 'statuses'), '')
  // "done" comes back either way: found among the default statuses, or given back unchecked if the
  // load throws.
  expect(listSessions(root)).toMatchObject([{ id, sessionStatus: 'done' }])
})
