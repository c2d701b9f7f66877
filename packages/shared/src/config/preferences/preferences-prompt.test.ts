import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { setupI18n } from '../../i18n/setup'
import { speakLikeWindow } from '../../i18n/user-language'
import { savePreferences } from './preferences'
import { formatPreferencesDisplay, formatPreferencesForPrompt } from './preferences-prompt'

beforeEach(() => {
  process.env.LUMET_CONFIG_DIR = mkdtempSync(join(tmpdir(), 'preferences-prompt-'))
  setupI18n()
})

const HEADING = '## User Preferences - User has explicitly set these preferences, so adhere to them'

test('without a window, the prompt names no chosen language, and says that others may write, too', () => {
  savePreferences({ name: 'Ada' })
  const prompt = formatPreferencesForPrompt()
  expect(prompt).toContain(`${HEADING}\n\n- Name: Ada\n\nSeveral people may work on this server.`)
})

test('the prompt says what is known, and names the language of the interface', async () => {
  expect(formatPreferencesForPrompt()).toBe('')
  savePreferences({ updatedAt: 1 })
  expect(formatPreferencesForPrompt()).toBe('')
  await speakLikeWindow('ja')
  expect(formatPreferencesForPrompt()).toBe(`${HEADING}\n\n- Preferred language: 日本語\n`)

  await speakLikeWindow('en')
  savePreferences({ name: 'Ada', location: { country: 'France' }, notes: 'Likes maps.' })
  expect(formatPreferencesForPrompt()).toBe(
    `${HEADING}\n\n- Name: Ada\n- Location: France\n- Preferred language: English\n\n### Notes about this user\nLikes maps.\n`,
  )
})

test('the summary tells what is set and what is not', () => {
  savePreferences({ location: {} })
  expect(formatPreferencesDisplay()).toContain('Nothing saved yet.')
  savePreferences({ name: 'Ada' })
  expect(formatPreferencesDisplay()).toContain('- Name: Ada\n- Timezone: (not set)\n- Location: (not set)')
})
