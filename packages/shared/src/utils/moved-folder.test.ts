/*
 * Checks where a chat's folder is found after the workspace, or the whole home folder around it,
 * has changed its path.
 */
import { mkdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { findMovedFolder } from './moved-folder'

const workspaceIn = (home: string) => join(home, '.lumet-dadud/workspaces/shop')

test.each([
  ['its workspace', '/home/anna/.lumet-dadud/workspaces/shop/notes', join(workspaceIn(homedir()), 'notes')],
  ['a project', '/home/anna/project', join(homedir(), 'project')],
  ['a project that was left behind', '/home/anna/other', '/home/anna/other'],
  ['a folder elsewhere', '/srv/project', '/srv/project'],
])('a chat in a home folder that has moved works on in %s', (_name, cwd, expected) => {
  // The other project gets no such folder in the present home, so its old path has to come back
  // unchanged.
  mkdirSync(join(homedir(), 'project'), { recursive: true })
  expect(findMovedFolder(cwd, workspaceIn('/home/anna'), workspaceIn(homedir()))).toBe(expected)
})
