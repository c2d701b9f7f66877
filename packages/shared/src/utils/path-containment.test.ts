/*
 * Compares the check for existing paths with the one for paths still to be made, on a real tree
 * with links.
 */
import { mkdirSync, mkdtempSync, realpathSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { isPathWithinDirectory, isPathWithinDirectoryForCreation } from './path-containment'

/**
 * A missing path is compared unresolved with the folder's real path, so a link above the temporary
 * folder would change the results.
 */
const top = realpathSync(mkdtempSync(join(tmpdir(), 'containment-')))
const base = join(top, 'base')
mkdirSync(join(base, 'sub'), { recursive: true })
mkdirSync(join(top, 'outside'))
writeFileSync(join(top, 'outside', 'secret'), '')
symlinkSync(join(top, 'outside'), join(base, 'out'), 'dir')
symlinkSync(join(base, 'nowhere'), join(base, 'dangling'))
symlinkSync(base, join(top, 'linked'), 'dir')

// For `base/out/new` the first check has only the names to go by, while the second climbs to `out`
// and follows it outside.
test.each([
  ['base', 'base', true, true],
  ['base', 'base/sub', true, true],
  ['base', 'base/..data', true, true],
  ['base', 'base/../outside/secret', false, false],
  ['base', 'base-old/x', false, false],
  ['base', 'base/out/secret', false, false],
  ['base', 'base/out/new', true, false],
  ['base', 'base/dangling', false, false],
  ['linked', 'linked/new/file', false, true],
  ['missing', 'missing/x', true, false],
])('in %s, %s: existing %s, to be made %s', (folder, path, existing, toBeMade) => {
  expect(isPathWithinDirectory(join(top, path), join(top, folder))).toBe(existing)
  expect(isPathWithinDirectoryForCreation(join(top, path), join(top, folder))).toBe(toBeMade)
})
