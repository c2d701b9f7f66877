import type { SendMessageKey } from '@lumet/shared/config/config-types'
import { useEffect, useState } from 'react'

interface InputPreferences {
  sendKey: SendMessageKey
  spellCheck: boolean
}

/** As last read: the next composer must not send on Enter until it has asked again. */
let lastRead: InputPreferences = { sendKey: 'enter', spellCheck: false }

export function useInputPreferences(): InputPreferences {
  const [preferences, setPreferences] = useState(lastRead)
  useEffect(() => {
    const api = window.desktopApi
    if (!api) return
    Promise.all([api.getSendMessageKey(), api.getSpellCheck()])
      .then(([sendKey, spellCheck]) => setPreferences((lastRead = { sendKey, spellCheck })))
      .catch((error: unknown) => console.warn('[FreeFormInput] Failed to read preferences:', error))
  }, [])
  return preferences
}
