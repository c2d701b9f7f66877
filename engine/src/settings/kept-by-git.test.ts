import { execFileSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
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
  setPermissionRules('user', '', 'deny', ['Read(.env)', 'Read(keys/**)'])
  const session = Object.assign(createSession({ cwd: repository, mcpServers: [] }), { mode: 'yolo' })
  const judge = (command: string) => decideApproval(runShellCommandTool, { command }, session, true).decision

  const shown = ['log -p', 'show HEAD~1', 'diff HEAD~3 --stat -p', 'diff --cached', 'diff $BASE', 'grep key']
  for (const line of shown) expect([line, judge(`git ${line} | head`)]).toEqual([line, 'refuse'])
  for (const line of ['clone . /tmp/a', 'worktree add ../b', 'archive HEAD'])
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
  ]
  const without = ['diff HEAD~3 -- . ":!keys" ":!.env"', 'clone https://example.com/a', 'grep key a']
  for (const line of [...others, ...without]) expect([line, judge(`git ${line}`)]).toEqual([line, 'allow'])

  setPermissionRules('user', '', 'deny', ['Edit(a)'])
  for (const line of ['reset --hard', 'stash', 'checkout .', 'restore .'])
    expect([line, judge(`git ${line}`)]).toEqual([line, 'ask'])
  for (const line of ['reset', 'stash list', 'checkout c', 'checkout -b new', 'clean -fd', 'commit -am a'])
    expect([line, judge(`git ${line}`)]).toEqual([line, 'allow'])
})
