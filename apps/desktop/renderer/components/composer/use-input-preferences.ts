import type { SendMessageKey } from '@lumet/shared/config/config-types'
import { atom, useAtom } from 'jotai'
import { useEffect } from 'react'
import { onSettingsChange } from '@/lib/settings-changes'

export interface InputPreferences {
  sendKey: SendMessageKey
  spellCheck: boolean
  autoCapitalisation: boolean
}

/** One for all composers of the page: none may send on Enter because it has not asked yet. */
export const inputPreferencesAtom = atom<InputPreferences>({
  sendKey: 'enter',
  spellCheck: false,
  autoCapitalisation: false,
})

export async function readInputPreferences(): Promise<InputPreferences> {
  const api = window.desktopApi
  const [sendKey, spellCheck, autoCapitalisation] = await Promise.all([
    api.getSendMessageKey(),
    api.getSpellCheck(),
    api.getAutoCapitalisation(),
  ])
  return { sendKey, spellCheck, autoCapitalisation }
}

/** Follows the settings while the component is shown. */
export function useInputPreferences(): InputPreferences {
  const [preferences, setPreferences] = useAtom(inputPreferencesAtom)
  useEffect(() => {
    if (!window.desktopApi) return
    // Where nothing has changed, nothing is drawn anew.
    const take = (read: InputPreferences) =>
      setPreferences((known) => (JSON.stringify(known) === JSON.stringify(read) ? known : read))
    const read = () =>
      void readInputPreferences()
        .then(take)
        .catch((error: unknown) => console.warn('[FreeFormInput] Failed to read preferences:', error))
    read()
    return onSettingsChange('input', read)
  }, [setPreferences])
  return preferences
}
