/*
 * Loads and saves label files in a temporary workspace on the real disk. Each test starts with an
 * empty folder, and `write` puts a given text in place before the first load. Loading can itself
 * write, by seeding defaults or converting colours, so the tests look at the file as well as at
 * the returned tree.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getDefaultLabelConfig } from './default-labels'
import { listLabels, loadLabelConfig, saveLabelConfig } from './label-file'

let root: string
beforeEach(() => void (root = mkdtempSync(join(tmpdir(), 'labels-'))))
afterEach(() => rmSync(root, { recursive: true }))

/**
 * A function, because `root` has no value until the hook before each test has run.
 */
const file = () => join(root, 'labels/config.json')
const write = (text: string) => {
  mkdirSync(join(root, 'labels'), { recursive: true })
  writeFileSync(file(), text)
}

test('a workspace without a label file gets the default tree', () => {
  expect(listLabels(root)).toEqual(getDefaultLabelConfig().labels)
  // Listing the labels above has written this file; the folder was empty before.
  expect(JSON.parse(readFileSync(file(), 'utf8'))).toEqual(getDefaultLabelConfig())
})

test('a workspace folder that is away is not made anew', () => {
  const away = join(root, 'away')
  expect(listLabels(away)).toHaveLength(4)
  expect(existsSync(away)).toBe(false)
})

test('old colours are converted once, and unknown keys stay', () => {
  write(
    '\uFEFF{"version":1,"mine":7,"labels":[{"id":"a","name":"A","children":[{"id":"b","name":"B","color":"text-error"}]}]}',
  )
  const config = loadLabelConfig(root)
  expect(config).toMatchObject({ mine: 7, labels: [{ children: [{ color: 'destructive' }] }] })
  // A save that swaps in a new file would change the inode number, so an equal one after the
  // second load shows that nothing was replaced.
  const written = statSync(file()).ino
  expect(loadLabelConfig(root)).toEqual(config)
  expect(statSync(file()).ino).toBe(written)
})

// The first text does not parse; the other two parse but fail the shape check, for want of a label
// list or for a node that is no object.
test.each(['{"labels": [', '{}', '{"labels":[null]}'])(
  'the damaged file %s shows the default tree, and is kept when another is saved',
  (damaged) => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
    write(damaged)
    const config = loadLabelConfig(root)
    expect(config).toEqual(getDefaultLabelConfig())
    // Defaults are seeded just where no file exists, so loading leaves the damaged text for
    // someone to recover.
    expect(readFileSync(file(), 'utf8')).toBe(damaged)

    saveLabelConfig(root, config)
    // The first save sets the damaged text aside. The second finds a good file, and must not add
    // another copy or replace the one kept.
    saveLabelConfig(root, config)
    expect(loadLabelConfig(root)).toEqual(config)
    const [aside, ...others] = readdirSync(join(root, 'labels')).filter((name) => name.includes('.damaged'))
    expect(others).toEqual([])
    expect(readFileSync(join(root, 'labels', aside!), 'utf8')).toBe(damaged)
    expect(warn).toHaveBeenCalledOnce()
    warn.mockRestore()
  },
)
