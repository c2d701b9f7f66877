import { mkdtempSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { runProgram } from './run-program'
import { shellCall } from './run-shell-command'

test('git names Chinese files as they are called', async () => {
  const cwd = mkdtempSync(join(homedir(), 'repository-'))
  const call = shellCall('git init -q && touch 日报.md && git status --short')
  expect(await runProgram({ ...call, cwd, signal: new AbortController().signal })).toMatchObject({
    output: '?? 日报.md\n',
  })
})
