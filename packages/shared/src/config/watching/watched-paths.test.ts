/*
 * Pins down which kind of change a path stands for, and that the filters choosing what to look at
 * agree with it. Changes are written as `kind:name`, with null where nothing follows from an edit.
 * A path that is classified must pass the filter together with all its parent folders.
 */
import { expect, test } from 'vitest'
import {
  classifyAppPath,
  classifyWorkspacePath,
  isWatchedAppPath,
  isWatchedWorkspacePath,
} from './watched-paths'

test.each([
  ['permissions.json', 'workspace-permissions:'],
  ['automations-history.jsonl', 'automation-runs:'],
  ['sources/crm', 'sources-folder:'],
  ['sources/crm/config.json', 'source-config:crm'],
  ['sources/crm/icon.png', null],
  ['skills/a/ICON.PNG', 'skill:a'],
  ['skills/a/notes.md', null],
  ['', 'workspace-folder:'],
  ['statuses/icons/todo.svg', 'status-icon:todo.svg'],
  ['labels/config.json', 'label-config:'],
  ['config.json', null],
  ['views.json', null],
])('workspace path %s', (path, expected) => {
  const change = classifyWorkspacePath(path)
  expect(change && `${change.kind}:${change.name}`).toBe(expected)
  // Every folder on the way must be looked at, or the file would never be seen.
  const folders = path.split('/').map((_, i, names) => names.slice(0, i).join('/'))
  if (change) expect([...folders, path].filter((part) => !isWatchedWorkspacePath(part))).toEqual([])
})

test('the app folder holds more than is watched', () => {
  expect(classifyAppPath('themes/night.json')).toEqual({ kind: 'preset-theme', name: 'night' })
  expect(['', 'themes', 'permissions/default.json'].filter((path) => !isWatchedAppPath(path))).toEqual([])
  // `toString` is a name that every plain object inherits: without `Object.hasOwn` in the lookup
  // it would count as a known file. `themes/a.png` lies in a watched folder but isn't JSON.
  expect(['workspaces', 'logs', 'themes/a.png', 'toString', 'drafts.json'].filter(isWatchedAppPath)).toEqual(
    [],
  )
  expect(['node_modules', 'sessions', 'sources/a/templates'].filter(isWatchedWorkspacePath)).toEqual([])
})
