/*
 * Checks on real files when `runsProjectPrograms` objects to a version query: a shim must exist
 * for the program, and a version file in the folder or above it must name a path.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { runsProjectPrograms } from './project-programs'

test('the version of a program is not asked of one that a project brings along', () => {
  const shims = join(homedir(), '.asdf/shims')
  const project = join(homedir(), 'project')
  const inner = join(project, 'src')
  for (const folder of [shims, inner]) mkdirSync(folder, { recursive: true })
  writeFileSync(join(shims, 'node'), '')
  vi.stubEnv('PATH', `/usr/bin:${shims}`)
  const runs = (program: string) =>
    runsProjectPrograms(
      [
        ['cd', 'src'],
        [program, '--version'],
      ],
      new Set([inner]),
    )

  writeFileSync(join(project, '.tool-versions'), 'node 20.19.0\n')
  writeFileSync(join(project, 'mise.toml'), '[env]\n_.path = ["./node_modules/.bin"]\n')
  // Neither a plain version nor mise's `_.path` counts as naming a path.
  expect(runs('node')).toBe(false)
  writeFileSync(join(project, '.tool-versions'), 'node path:./tools\n')
  expect(runs('node')).toBe(true)
  // No shim is called `git`, so the same `path:` entry doesn't matter.
  expect(runs('git')).toBe(false)
})
