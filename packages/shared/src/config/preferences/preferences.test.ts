import { mkdtempSync, readdirSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { getPreferencesPath, loadPreferences, updatePreferences } from './preferences'

let folder: string

beforeEach(() => {
  folder = process.env.LUMET_CONFIG_DIR = mkdtempSync(join(tmpdir(), 'preferences-'))
})

test('an update keeps what it does not name', () => {
  updatePreferences({
    notes: 'old',
    location: { city: 'Lyon', country: 'France' },
    includeCoAuthoredBy: false,
  })
  updatePreferences({ notes: 'new', location: { city: 'Paris' } })
  expect(loadPreferences()).toEqual({
    notes: 'new',
    location: { city: 'Paris', country: 'France' },
    includeCoAuthoredBy: false,
  })
})

test('a damaged file reads as empty and is kept beside the next one', () => {
  writeFileSync(getPreferencesPath(), '{"name": ')
  expect(updatePreferences({ name: 'Ada' })).toEqual({ name: 'Ada' })
  expect(readdirSync(folder)).toContain('preferences.json.damaged')
})
