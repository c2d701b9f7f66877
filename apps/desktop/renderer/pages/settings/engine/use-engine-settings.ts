import { errorText } from '@lumet/core/error-text'
import type { OrvanCoreSettingsSnapshot } from '@lumet/shared/dadud/core/engine-settings-types'
import { useCallback, useEffect, useRef, useState } from 'react'
import { normalizeOrvanSettingsSnapshot } from '@/lib/orvan-settings-snapshot'
import { announceSettingsChange, onSettingsChange } from '@/lib/settings-changes'
import { sayWhyNot } from '@/operations/say-why-not'

type Api = typeof window.desktopApi

export interface EngineSettings {
  /** As the engine answered last. Pages show nothing else. */
  snapshot: OrvanCoreSettingsSnapshot
  /** A change is under way: a second one might meet other entries than are shown. */
  isBusy: boolean
  /** Sends a change that answers with the new settings. Says why if it fails, and then gives false. */
  run: (change: (api: Api) => Promise<unknown>) => Promise<boolean>
  saveSetting: (key: string, value: unknown) => Promise<boolean>
}

/** The agent engine keeps its settings itself: each change is sent at once, and its answer shown. */
export function useEngineSettings() {
  const [snapshot, setSnapshot] = useState<OrvanCoreSettingsSnapshot>()
  const [error, setError] = useState<string>()
  const [isBusy, setBusy] = useState(false)

  const reload = useCallback(async () => {
    setSnapshot(undefined)
    setError(undefined)
    try {
      setSnapshot(normalizeOrvanSettingsSnapshot(await window.desktopApi.getOrvanCoreSettings()))
    } catch (error) {
      setError(errorText(error))
    }
  }, [])
  useEffect(() => void reload(), [reload])

  // Another window's page may have changed them: entries are named by their places in the list.
  const changes = useRef(0)
  useEffect(
    () =>
      onSettingsChange('page', () => {
        const known = changes.current
        window.desktopApi.getOrvanCoreSettings().then(
          (answer) => known === changes.current && setSnapshot(normalizeOrvanSettingsSnapshot(answer)),
          () => {},
        )
      }),
    [],
  )

  const run: EngineSettings['run'] = async (change) => {
    setBusy(true)
    changes.current++
    try {
      const answer = normalizeOrvanSettingsSnapshot(await change(window.desktopApi))
      if (answer) setSnapshot(answer)
      changes.current++
      announceSettingsChange('page')
      return true
    } catch (error) {
      sayWhyNot(error, 'settings.orvan.failedToSaveSetting')
      return false
    } finally {
      setBusy(false)
    }
  }

  const settings: EngineSettings | undefined = snapshot && {
    snapshot,
    isBusy,
    run,
    saveSetting: (key, value) => run((api) => api.setOrvanCoreSetting('user', key, value)),
  }
  return { settings, error, reload }
}
