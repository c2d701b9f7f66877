/*
 * Puts each kind of damaged settings through mendEngineSettings and compares what the file holds
 * afterwards.
 */
import { getEngineHome } from '@lumet/shared/utils/engine-home'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { mendEngineSettings } from './engine-settings-copy'

const SETTINGS = JSON.stringify({ env: { KEY: 'k' }, tools: { approvalMode: 'default' } }, null, 2)

// The first three count as power cut damage: a beginning of the copy, which empty text is too, or
// zeros. The last is neither, so it stays.
test.each([
  ['cut short', SETTINGS.slice(0, 20), SETTINGS],
  ['empty', '', SETTINGS],
  ['full of zeros', '\0'.repeat(SETTINGS.length), SETTINGS],
  ['changed by hand, with a comma too many', SETTINGS.replace('}', '},'), SETTINGS.replace('}', '},')],
])('settings that are %s', (_damage, damaged, expected) => {
  const path = join(getEngineHome(), 'settings.json')
  mkdirSync(getEngineHome(), { recursive: true })
  writeFileSync(path, SETTINGS)
  // The settings are still valid here, so this call only stores the good copy that the second one
  // may need.
  mendEngineSettings()
  writeFileSync(path, damaged)
  mendEngineSettings()
  expect(readFileSync(path, 'utf8')).toBe(expected)
})
