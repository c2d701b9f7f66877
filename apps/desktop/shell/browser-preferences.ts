import { isRecord } from '@lumet/core/is-record'
import { atomicWriteFileSync, readJsonFileSync } from '@lumet/shared/utils/json-files'
import { mkdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { isDeepStrictEqual } from 'node:util'

const NEVER_AHEAD = 2

/**
 * Keeps the browser from offering to save what is typed into the app's forms: passwords and keys belong into the app's
 * own encrypted store alone. Nor does it offer to translate the app, or look up hosts before somebody goes there: an
 * HTML file shown in an answer could otherwise tell by their names what it holds. And it keeps no history: nobody could
 * look into it, and the addresses of deleted chats would stay there. Only works while no browser runs on the profile.
 */
export function turnOffOffers(profile: string): void {
  const file = join(profile, 'Default', 'Preferences')
  const preferences = readPreferences(file)
  const autofill = isRecord(preferences.autofill) ? preferences.autofill : {}
  const net = isRecord(preferences.net) ? preferences.net : {}
  const history = isRecord(preferences.history) ? preferences.history : {}
  const wanted = {
    ...preferences,
    net: { ...net, network_prediction_options: NEVER_AHEAD },
    history: { ...history, saving_disabled: true },
    credentials_enable_service: false,
    translate: { enabled: false },
    autofill: { ...autofill, profile_enabled: false, credit_card_enabled: false },
  }
  // A full disk then keeps no window from opening.
  if (isDeepStrictEqual(wanted, preferences)) return
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 })
  atomicWriteFileSync(file, JSON.stringify(wanted), { mode: 0o600 })
}

function readPreferences(file: string): Record<string, unknown> {
  try {
    const stored = readJsonFileSync(file)
    return isRecord(stored) ? stored : {}
  } catch {
    // A new profile, or one whose file the browser replaces anyway.
    return {}
  }
}
