import { errorText } from '@lumet/core/error-text'
import { useCallback, useEffect, useRef, useState } from 'react'
import { isEdited, keepEdits, keysOf } from '@/lib/keep-edits'
import { announceSettingsChange, onSettingsChange } from '@/lib/settings-changes'
import { forgetBegunForm, keepBegunForm, readBegunForm } from '@/lib/storage/begun-forms'
import { describeReason, sayWhyNot } from '@/operations/say-why-not'

interface Shown<Form> {
  /** Nothing until it is read, nor when it cannot be. */
  form?: Form
  saved?: Form
}

/**
 * Fields that are saved together. Those that the user has not touched follow what another window saves, so that a later
 * save from here does not undo it. What is not saved yet outlasts a look at another page, under the form's name. `load`
 * must stay the same function.
 */
export function useSettingsForm<Form extends object>(
  name: string,
  load: () => Promise<Form>,
  save: (form: Form) => Promise<void>,
  isValid: (form: Form) => boolean,
) {
  const [{ form, saved }, setShown] = useState<Shown<Form>>(() => readBegunForm(name) ?? {})
  const [loadError, setLoadError] = useState<string>()
  const [saveError, setSaveError] = useState<string>()
  const [isSaving, setSaving] = useState(false)
  const [isChecked, setChecked] = useState(false)
  const reads = useRef({ begun: 0, shown: 0 })
  const isLeft = useRef(false)
  const isDirty = Boolean(form && saved && keysOf(form).some((key) => isEdited({ form, saved }, key)))
  useEffect(() => {
    if (isDirty) keepBegunForm(name, { form, saved })
    else forgetBegunForm(name)
  }, [name, isDirty, form, saved])
  useEffect(() => {
    isLeft.current = false
    return () => void (isLeft.current = true)
  }, [])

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
    isDirty,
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
        // A colleague's page on the same server says nothing of what it has saved meanwhile.
        await save(saved ? keepEdits({ form, saved }, await load()) : form)
        if (isLeft.current) forgetBegunForm(name)
        setShown((shown) => ({ ...shown, saved: form }))
        announceSettingsChange('page')
        await read()
        return true
      } catch (error) {
        setSaveError(describeReason(error))
        if (isLeft.current) sayWhyNot(error, 'toast.settingNotSaved')
        return false
      } finally {
        setSaving(false)
      }
    },
  }
}
