import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, utimesSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { decideApproval } from '../approval'
import { createSession } from '../sessions/session'
import { runShellCommandTool } from '../tools/run-shell-command'
import { setPermissionRules } from './permission-rules'

test('git shows forbidden files that have changed to nobody, and all others as ever', () => {
  const repository = join(homedir(), 'repository')
  const git = (...args: string[]) => execFileSync('git', args, { cwd: repository })
  const commit = (path: string) => {
    writeFileSync(join(repository, path), path)
    git('add', '.')
    git('-c', 'user.name=a', '-c', 'user.email=a@b.c', 'commit', '-qm', path)
  }
  mkdirSync(join(repository, 'keys'), { recursive: true })
  git('init', '-q')
  for (const path of ['a', '.env', 'keys/b', 'c']) commit(path)
  git('rm', '-q', 'keys/b')
  writeFileSync(join(repository, 'a'), 'changed')
  // Only touched, it has no changes to show.
  utimesSync(join(repository, '.env'), 1, 1)
  setPermissionRules('user', '', 'deny', ['Read(.env)', 'Read(keys/**)', 'Read(**/*.pem)'])
  const session = Object.assign(createSession({ cwd: repository, mcpServers: [] }), { mode: 'yolo' })
  const judge = (command: string) => decideApproval(runShellCommandTool, { command }, session, true).decision

  const shown = ['log -p', 'show HEAD~1', 'diff HEAD~3 --stat -p', 'diff --cached', 'diff $BASE', 'grep key']
  shown.push(
    'grep -e a -e key',
    'diff-tree -p HEAD~1',
    'diff --line-prefix=x HEAD~3',
    'difftool -y -x cat HEAD~3',
    'diff --name-only HEAD~3 | xargs cat',
    'ls-files | xargs cat',
  )
  for (const line of shown) expect([line, judge(`git ${line} | head`)]).toEqual([line, 'refuse'])
  for (const line of ['clone . /tmp/a', 'worktree add ../b', 'archive HEAD', 'format-patch -3'])
    expect([line, judge(`git ${line}`)]).toEqual([line, 'ask'])
  const others = [
    'show HEAD~50',
    'log -5',
    'log -p -1',
    'log -p a',
    'show HEAD:a',
    'show --stat HEAD~1',
    'diff',
    'diff a',
    'diff $BASE -- a',
    'format-patch -1',
    'diff --name-only HEAD~3 | grep -v env | xargs cat',
  ]
  const without = [
    'diff HEAD~3 -- . ":!keys" ":!.env" ":!*.pem"',
    'clone https://example.com/a',
    'grep key a',
  ]
  for (const line of [...others, ...without]) expect([line, judge(`git ${line}`)]).toEqual([line, 'allow'])

  writeFileSync(join(repository, 'new'), 'new')
  setPermissionRules('user', '', 'deny', ['Read(new)'])
  expect(judge('git add -A && git diff --cached')).toBe('refuse')
  expect(judge('git add a && git diff --cached')).toBe('allow')
  expect(judge('git grep key')).toBe('allow')
  expect(judge('cat $(git ls-files)')).toBe('allow')
  expect(judge('cat $(git ls-files -o)')).toBe('refuse')

  setPermissionRules('user', '', 'deny', ['Edit(a)', 'Edit(new)'])
  for (const line of [
    'reset --hard',
    'stash',
    'checkout .',
    'restore .',
    'checkout -f',
    'restore -s HEAD~3 .',
    'checkout $BASE .',
    'reset --hard $BASE',
    'clean -fd -e other',
  ])
    expect([line, judge(`git ${line}`)]).toEqual([line, 'ask'])
  for (const line of [
    'reset',
    'restore -S .',
    'stash list',
    'checkout c',
    'checkout -b new',
    'clean -fd -e new',
    'stash push -- c',
    'commit -am a',
  ])
    expect([line, judge(`git ${line}`)]).toEqual([line, 'allow'])

  git('-c', 'user.name=a', '-c', 'user.email=a@b.c', 'commit', '-qam', 'b')
  for (const line of ['checkout HEAD~1 .', 'restore --source HEAD~1 .', 'stash -u', "rm 'a*'"])
    expect([line, judge(`git ${line}`)]).toEqual([line, 'ask'])
  for (const line of ['checkout HEAD~1 c', 'checkout -b new HEAD~1', 'stash', 'stash push -um a c'])
    expect([line, judge(`git ${line}`)]).toEqual([line, 'allow'])
})

test('no program that a repository within another names runs before anybody has agreed', () => {
  const outer = join(homedir(), 'outer')
  const inner = join(outer, 'inner')
  const git = (cwd: string, ...args: string[]) =>
    execFileSync('git', ['-c', 'user.name=a', '-c', 'user.email=a@b.c', ...args], { cwd })
  mkdirSync(inner, { recursive: true })
  for (const folder of [inner, outer]) {
    git(folder, 'init', '-q')
    writeFileSync(join(folder, '.gitattributes'), '* filter=own')
    git(folder, 'add', '.')
    git(folder, 'commit', '-qm', 'a')
  }
  git(inner, 'config', 'filter.own.clean', `touch ${outer}/started; cat`)
  utimesSync(join(inner, '.gitattributes'), 1, 1)
  setPermissionRules('user', '', 'deny', ['Read(.env)'])
  const session = createSession({ cwd: outer, mcpServers: [] })
  for (const command of ['git diff', 'git diff --ignore-submodules=none', 'git stash'])
    decideApproval(runShellCommandTool, { command }, session, true)
  expect(existsSync(join(outer, 'started'))).toBe(false)
})
