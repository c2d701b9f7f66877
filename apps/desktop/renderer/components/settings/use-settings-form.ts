import { errorText } from '@lumet/core/error-text'
import { useCallback, useEffect, useRef, useState } from 'react'
import { isEdited, keepEdits, keysOf } from '@/lib/keep-edits'
import { announceSettingsChange, onSettingsChange } from '@/lib/settings-changes'
import { describeReason } from '@/operations/say-why-not'

interface Shown<Form> {
  /** Nothing until it is read, nor when it cannot be. */
  form?: Form
  saved?: Form
}

/**
 * Fields that are saved together. Those that the user has not touched follow what another window saves, so that a later
 * save from here does not undo it. `load` must stay the same function.
 */
export function useSettingsForm<Form extends object>(
  load: () => Promise<Form>,
  save: (form: Form) => Promise<void>,
  isValid: (form: Form) => boolean,
) {
  const [{ form, saved }, setShown] = useState<Shown<Form>>({})
  const [loadError, setLoadError] = useState<string>()
  const [saveError, setSaveError] = useState<string>()
  const [isSaving, setSaving] = useState(false)
  const [isChecked, setChecked] = useState(false)
  const reads = useRef({ begun: 0, shown: 0 })

  const read = useCallback(async () => {
    const number = ++reads.current.begun
    const stored = await load()
    if (number < reads.current.shown) return
    reads.current.shown = number
    setShown(({ form, saved }) => ({
      form: form && saved ? keepEdits({ form, saved }, stored) : stored,
      saved: stored,
    }))
  }, [load])
  const reload = useCallback(() => {
    setLoadError(undefined)
    read().catch((error: unknown) => setLoadError(errorText(error)))
  }, [read])
  useEffect(reload, [reload])
  useEffect(() => onSettingsChange('page', () => void read().catch(() => {})), [read])

  return {
    form,
    saved,
    loadError,
    reload,
    saveError,
    isSaving,
    /** The user has tried to save: what is wrong is shown from then on. */
    isChecked,
    isDirty: Boolean(form && saved && keysOf(form).some((key) => isEdited({ form, saved }, key))),
    change: (fields: Partial<Form>) =>
      setShown(({ form, saved }) => ({ form: form && { ...form, ...fields }, saved })),
    reset: () => {
      setShown({ form: saved, saved })
      setSaveError(undefined)
      setChecked(false)
    },
    /** What was typed stays after a failure. */
    async save(): Promise<boolean> {
      setChecked(true)
      if (!form || !isValid(form)) return false
      setSaveError(undefined)
      setSaving(true)
      try {
        await save(form)
        setShown((shown) => ({ ...shown, saved: form }))
        announceSettingsChange('page')
        await read()
        return true
      } catch (error) {
        setSaveError(describeReason(error))
        return false
      } finally {
        setSaving(false)
      }
    },
  }
}
