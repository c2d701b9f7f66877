/*
 * Checks the order of modes that `toggleMode` gives, and that `normalizeCyclablePermissionModes`
 * leaves such a list as it is, so that it isn't read as a different choice.
 */
import { normalizeCyclablePermissionModes, type PermissionMode } from '@lumet/shared/dadud/permission-mode'
import { expect, test } from 'vitest'
import { toggleMode } from './workspace-values'

test.each<[PermissionMode[], PermissionMode, boolean, PermissionMode[]]>([
  [['safe', 'ask'], 'allow-all', true, ['allow-all', 'safe', 'ask']],
  [['safe', 'ask', 'allow-all', 'auto-edit'], 'ask', false, ['allow-all', 'auto-edit', 'safe']],
  [['safe', 'ask'], 'auto-edit', true, ['safe', 'ask', 'auto-edit']],
])('from %j, %s is switched to %s', (modes, mode, isOn, changed) => {
  expect(toggleMode(modes, mode, isOn)).toEqual(changed)
  expect(normalizeCyclablePermissionModes(changed)).toEqual(changed)
})
