/*
 * Runs the views file through real folders, a new one for each test, since what matters is what
 * lies on the disk after a call: listing can itself write, when it seeds the defaults or moves old
 * views.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getDefaultViews, listViews, saveViews } from './views-file'

let root: string
beforeEach(() => void (root = mkdtempSync(join(tmpdir(), 'views-'))))
afterEach(() => rmSync(root, { recursive: true }))

/**
 * Goes past listViews, which drops malformed views and can't show the file's other keys.
 */
const readJson = (name: string): unknown => JSON.parse(readFileSync(join(root, name), 'utf8'))

test('a new workspace gets the default views; saving keeps the other keys of the file', () => {
  expect(listViews(root).map((view) => view.name)).toEqual(['New', 'Plan', 'Explore', 'Processing'])
  writeFileSync(join(root, 'views.json'), '{"version":1,"mine":7}')
  // A readable file without views means no views; the defaults are for a missing or damaged one.
  expect(listViews(root)).toEqual([])
  saveViews(root, getDefaultViews())
  expect(readJson('views.json')).toEqual({ version: 1, mine: 7, views: getDefaultViews() })
})

test('the views of older versions move out of the label file', () => {
  mkdirSync(join(root, 'labels'))
  const old = [
    { id: 'smart-a', name: 'A', expression: 'x', more: 1 },
    { id: 'b', name: 'B', expression: 'y' },
  ]
  writeFileSync(join(root, 'labels/config.json'), JSON.stringify({ labels: [], smartLabels: old }))
  // Only the prefix "smart-" is replaced, so "b" keeps its id, and unknown keys such as "more"
  // come along.
  expect(listViews(root)).toEqual([{ ...old[0], id: 'view-a' }, old[1]])
  // The second call finds the views in their own file, as the label file no longer has them.
  expect(listViews(root)).toHaveLength(2)
  expect(readJson('labels/config.json')).toEqual({ labels: [] })
})

test('a damaged file shows the default views, and is kept when others are saved', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  writeFileSync(join(root, 'views.json'), '{"views": [')
  expect(listViews(root)).toEqual(getDefaultViews())
  saveViews(root, [])
  // The empty list has replaced the damaged text, so the defaults don't come back.
  expect(listViews(root)).toEqual([])
  expect(readdirSync(root)).toContain('views.json.damaged')
  // Listing and saving both met the damaged file, yet one warning is expected.
  expect(warn).toHaveBeenCalledOnce()
  warn.mockRestore()
})
