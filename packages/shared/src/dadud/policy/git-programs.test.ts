/*
 * Runs real git in new repositories below the home folder to check when `mayRunGit` lets a command
 * read. Each row of the table prepares one repository, and the answer must be the same whether a
 * line enters it by `cd` or by `-C`. Lines whose `cd` can't be followed must be refused.
 */
import { spawnSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { findFolders } from './command-folders'
import { mayRunGit } from './git-programs'

/**
 * Gives a function, as the table is built before there is a folder.
 */
const setting = (name: string) => (folder: string) => git(folder, 'config', name, 'touch started')

function git(folder: string, ...args: string[]) {
  const author = ['-c', 'user.name=a', '-c', 'user.email=a@b.example']
  const { status, stderr } = spawnSync('git', [...author, ...args], { cwd: folder, encoding: 'utf8' })
  // `spawnSync` doesn't throw when git fails, and a preparation that went wrong could let a row
  // pass.
  if (status !== 0) throw new Error(stderr)
}

/** With another repository in it. */
function makeRepository(): string {
  const folder = mkdtempSync(join(homedir(), 'repository-'))
  const inner = join(folder, 'inner')
  mkdirSync(inner)
  // The inner one comes first: it needs a commit before `git add .` outside can record it as a
  // repository of its own, which is how `startsPrograms` finds it.
  for (const place of [inner, folder]) {
    writeFileSync(join(place, 'a.txt'), 'a')
    git(place, 'init')
    git(place, 'add', '.')
    git(place, 'commit', '-m', 'a')
  }
  return folder
}

async function mayRun(commands: string[][], workingDirectory: string): Promise<boolean> {
  const folders = findFolders(commands, '.', { workingDirectory })
  // Where `findFolders` gives nothing, the answer is no, and git isn't asked.
  return !!folders && mayRunGit(commands, folders, { workingDirectory })
}

// A filter set with `--global` is allowed since only names of local or worktree scope count. The
// hook may be empty: that it exists is enough.
test.each<[string, boolean, (folder: string) => void]>([
  ['nothing', true, () => {}],
  ['a filter of the user', true, (folder) => git(folder, 'config', '--global', 'filter.lfs.clean', 'cat')],
  ['a filter', false, setting('filter.a.clean')],
  ['a converter', false, setting('diff.a.b.textconv')],
  ['a way to compare', false, setting('diff.external')],
  ['a filter in an inner repository', false, (folder) => setting('filter.a.clean')(join(folder, 'inner'))],
  ['a hook', false, (folder) => writeFileSync(join(folder, '.git/hooks/post-index-change'), '')],
])('git may read in a repository that brings %s: %s', async (_what, isAllowed, prepare) => {
  const folder = makeRepository()
  prepare(folder)
  const mayDiff = (place: string, ...steps: string[][]) => mayRun([...steps, ['git', 'diff']], place)
  expect(await mayDiff(homedir(), ['cd', folder])).toBe(isAllowed)
  expect(await mayRun([['git', '-C', folder, 'diff']], homedir())).toBe(isAllowed)
  // The first step fails, and the second begins where it began.
  expect(await mayDiff(dirname(folder), ['cd', 'missing'], ['cd', basename(folder)])).toBe(isAllowed)
})

test('git does not read where only the shell knows which folder it enters', async () => {
  for (const step of [
    ['cd', '-P', 'a/..'],
    ['cd', '-'],
    ['cd', 'a*'],
  ])
    expect(await mayRun([step, ['git', 'diff']], homedir())).toBe(false)
})
