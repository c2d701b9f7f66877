import { errorText } from '@lumet/core/error-text'
import { useCallback, useEffect, useRef, useState } from 'react'

/** Fields that are saved together. `load` must stay the same function. */
export function useSettingsForm<Form extends object>(
  load: () => Promise<Form>,
  save: (form: Form) => Promise<void>,
) {
  const [form, setForm] = useState<Form>()
  const [saved, setSaved] = useState<Form>()
  const [loadError, setLoadError] = useState<string>()
  const [saveError, setSaveError] = useState<string>()
  const [isSaving, setSaving] = useState(false)
  const isShown = useRef(true)

  const take = (stored: Form) => {
    setForm(stored)
    setSaved(stored)
  }
  const reload = useCallback(() => {
    setLoadError(undefined)
    load().then(
      (stored) => isShown.current && take(stored),
      (error: unknown) => isShown.current && setLoadError(errorText(error)),
    )
  }, [load])
  useEffect(() => {
    isShown.current = true
    reload()
    return () => {
      isShown.current = false
    }
  }, [reload])

  return {
    /** Nothing until it is read, nor when it cannot be. */
    form,
    saved,
    loadError,
    reload,
    saveError,
    isSaving,
    isDirty: Boolean(form && saved && keysOf(form).some((key) => form[key] !== saved[key])),
    change: (fields: Partial<Form>) => setForm((form) => form && { ...form, ...fields }),
    reset: () => {
      setForm(saved)
      setSaveError(undefined)
    },
    /** What was typed stays after a failure. */
    async save(): Promise<boolean> {
      if (!form) return false
      setSaveError(undefined)
      setSaving(true)
      try {
        await save(form)
        take(await load())
        return true
      } catch (error) {
        setSaveError(errorText(error))
        return false
      } finally {
        setSaving(false)
      }
    },
  }
}

const keysOf = <Form extends object>(form: Form) => Object.keys(form) as (keyof Form)[]
