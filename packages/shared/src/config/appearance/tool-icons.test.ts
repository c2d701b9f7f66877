/*
 * Seeds a temporary config folder from the repository's real icons, validates the result, then
 * changes the folder and seeds again to see what is kept and what comes back.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { setBundledAssetsRoot } from '../../utils/shipped-resources'
import { ensureToolIcons, getToolIconsDir } from './tool-icons'
import { validateToolIcons } from '../validation/validate-tool-icons'

test('the shipped icons are sound, and seeding again replaces nothing of the user', () => {
  process.env.LUMET_CONFIG_DIR = mkdtempSync(join(tmpdir(), 'icons-'))
  setBundledAssetsRoot(join(import.meta.dirname, '../../../../..'))
  ensureToolIcons()
  expect(validateToolIcons()).toEqual({ valid: true, errors: [], warnings: [] })

  const edited = join(getToolIconsDir(), 'git.svg')
  const removed = join(getToolIconsDir(), 'go.svg')
  writeFileSync(edited, 'mine')
  rmSync(removed)
  // Unlike the preset themes, icons have no once-per-process guard, so a second call in the same
  // process restores the removed file.
  ensureToolIcons()
  expect(readFileSync(edited, 'utf8')).toBe('mine')
  expect(existsSync(removed)).toBe(true)
})
