import type { SendMessageKey } from '@lumet/shared/config/config-types'
import { useEffect, useState } from 'react'
import { onSettingsChange } from '@/lib/settings-changes'

interface InputPreferences {
  sendKey: SendMessageKey
  spellCheck: boolean
  autoCapitalisation: boolean
}

/** As last read: the next composer must not send on Enter until it has asked again. */
let lastRead: InputPreferences = { sendKey: 'enter', spellCheck: false, autoCapitalisation: false }

/** Follows the settings while the component is shown. */
export function useInputPreferences(): InputPreferences {
  const [preferences, setPreferences] = useState(lastRead)
  useEffect(() => {
    const api = window.desktopApi
    if (!api) return
    const read = () =>
      Promise.all([api.getSendMessageKey(), api.getSpellCheck(), api.getAutoCapitalisation()])
        .then(([sendKey, spellCheck, autoCapitalisation]) =>
          setPreferences((lastRead = { sendKey, spellCheck, autoCapitalisation })),
        )
        .catch((error: unknown) => console.warn('[FreeFormInput] Failed to read preferences:', error))
    void read()
    return onSettingsChange('input', () => void read())
  }, [])
  return preferences
}
