import { errorText } from '@lumet/core/error-text'
import type {
  OrvanPermissionRuleType,
  OrvanPermissionSettings,
  OrvanSettingsScope,
} from '@lumet/shared/dadud/core/engine-settings-types'
import { useCallback, useEffect, useRef, useState } from 'react'
import { announceSettingsChange, onSettingsChange } from '@/lib/settings-changes'

/** Trimmed, without empty ones and repeats. */
export function normalizeRules(rules: string[]): string[] {
  return [...new Set(rules.map((rule) => rule.trim()).filter(Boolean))]
}

/** The engine's rules as it told them last. */
export function usePermissionRules() {
  const [settings, setSettings] = useState<OrvanPermissionSettings>()
  const [loadError, setLoadError] = useState<string>()
  const [saveError, setSaveError] = useState<{ scope: OrvanSettingsScope; text: string }>()
  const [savingScope, setSavingScope] = useState<OrvanSettingsScope>()
  /** One after the other, so that the last answer is the newest. */
  const lastStep = useRef<Promise<unknown>>(Promise.resolve())
  const takeTurn = useCallback(<Result>(step: () => Promise<Result>): Promise<Result> => {
    const result = lastStep.current.then(step)
    lastStep.current = result
    return result
  }, [])

  const reload = useCallback(() => {
    setLoadError(undefined)
    window.desktopApi
      .getOrvanPermissionSettings()
      .then(setSettings, (error: unknown) => setLoadError(errorText(error)))
  }, [])
  useEffect(reload, [reload])

  // Another window's page may have changed them.
  useEffect(
    () =>
      onSettingsChange('page', () => {
        void takeTurn(() => window.desktopApi.getOrvanPermissionSettings().then(setSettings, () => {}))
      }),
    [takeTurn],
  )

  /** Starts from the engine's list at that moment: another window may have written a rule meanwhile. */
  const write = async (
    scope: OrvanSettingsScope,
    type: OrvanPermissionRuleType,
    edit: (rules: string[]) => string[],
  ): Promise<boolean> => {
    setSavingScope(scope)
    setSaveError(undefined)
    try {
      const api = window.desktopApi
      const { rules } = (await api.getOrvanPermissionSettings())[scope]
      setSettings(await api.setOrvanPermissionRules(scope, type, normalizeRules(edit(rules[type]))))
      announceSettingsChange('page')
      return true
    } catch (error) {
      setSaveError({ scope, text: errorText(error) })
      return false
    } finally {
      setSavingScope(undefined)
    }
  }

  return {
    settings,
    loadError,
    reload,
    saveError,
    savingScope,
    /** False when the rules stay as they were. */
    change: (...change: Parameters<typeof write>) => takeTurn(() => write(...change)),
  }
}
