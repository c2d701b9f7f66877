/*
 * Runs the three input preparers on small records and, for skill names, on real folders made under
 * the home directory, comparing both the result and the `modified` flag.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { expandToolPaths, qualifySkillName, stripToolMetadata } from './tool-input'

test('a tool gets whole paths and nothing that is meant for people', () => {
  const input = { file_path: '~/a.md', content: '~' }
  const expanded = { file_path: join(homedir(), 'a.md'), content: '~' }
  expect(expandToolPaths('Write', input)).toEqual({ modified: true, input: expanded })
  // `Bash` is not among the path tools, so the `~` stays for the shell to expand.
  expect(expandToolPaths('Bash', input)).toEqual({ modified: false, input })
  expect(stripToolMetadata({ _intent: 'Look', path: 'a' })).toEqual({ modified: true, input: { path: 'a' } })
})

test('a skill is named by the place that has it', () => {
  const workspaceRoot = mkdtempSync(join(homedir(), 'workspace-'))
  const project = join(workspaceRoot, 'project')
  for (const folder of [
    'project/.agents/skills/mine',
    'skills/mine',
    'skills/ours',
    'project/.orvan/skills/own',
  ]) {
    mkdirSync(join(workspaceRoot, folder), { recursive: true })
    writeFileSync(join(workspaceRoot, folder, 'SKILL.md'), '')
  }
  const place = { workspaceSlug: 'w', workspaceRoot, workingDirectory: project }
  // `own` lies in the project yet gets the workspace's slug, as does any slug not found. `x:`
  // leaves an empty slug after the colon, so the input comes back unchanged.
  const names = ['mine', 'x:ours', 'own', 'w:gone', 'x:'].map(
    (skill) => qualifySkillName({ skill }, place).input.skill,
  )
  expect(names).toEqual(['.agents:mine', 'w:ours', 'w:own', 'w:gone', 'x:'])
})
