/*
 * Checks chat commands against the user's permission rules by really running the permitted one.
 */
import { homedir } from 'node:os'
import { expect, test } from 'vitest'
import { setPermissionRules } from '../settings/permission-rules'
import { runShellLine } from './shell-lines'

test('a line from a chat runs unless it may start what the user forbids', async () => {
  const cwd = homedir()
  setPermissionRules('user', cwd, 'deny', ['Bash(false *)'])
  setPermissionRules('user', cwd, 'ask', ['Bash(echo *)'])
  // The ask rule covers this line, yet it runs: only deny rules count here.
  expect(await runShellLine('echo false', cwd)).toMatchObject({ output: 'false' })
  for (const line of ['false a', 'echo "false a" | sh'])
    await expect(runShellLine(line, cwd)).rejects.toThrow('forbid')
})
