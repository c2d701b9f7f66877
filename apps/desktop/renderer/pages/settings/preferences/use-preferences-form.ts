import { errorText } from '@lumet/core/error-text'
import { useCallback, useEffect, useRef, useState } from 'react'
import { requireSuccess } from '@/lib/require-success'
import { editPreferences, parsePreferences, type PreferencesFormState } from './preferences-file'

const SAVE_DELAY_MS = 500

/** What the user writes is saved when they pause, and when they leave. */
export function usePreferencesForm() {
  const [form, setForm] = useState<PreferencesFormState>()
  const [path, setPath] = useState<string>()
  const [loadError, setLoadError] = useState<string>()
  const [saveError, setSaveError] = useState<string>()
  const unsaved = useRef<Partial<PreferencesFormState>>({})
  const lastContent = useRef('{}')
  const lastSave = useRef(Promise.resolve())
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)

  const read = async () => {
    const { content, path } = await window.desktopApi.readPreferences()
    setPath(path)
    return (lastContent.current = content)
  }
  const write = async (edits: Partial<PreferencesFormState>) => {
    lastContent.current = editPreferences(lastContent.current, edits)
    await requireSuccess(window.desktopApi.writePreferences(lastContent.current))
  }
  const takeUnsaved = () => {
    clearTimeout(timer.current)
    const edits = unsaved.current
    unsaved.current = {}
    return Object.keys(edits).length > 0 ? edits : undefined
  }

  const save = useCallback(() => {
    // One after the other: each starts from what the last one wrote.
    lastSave.current = lastSave.current.then(async () => {
      const edits = takeUnsaved()
      if (!edits) return
      try {
        await read()
        await write(edits)
        setSaveError(undefined)
      } catch (error) {
        // The next change tries again with all that is not saved.
        unsaved.current = { ...edits, ...unsaved.current }
        setSaveError(errorText(error))
      }
    })
  }, [])

  const reload = useCallback(() => {
    setLoadError(undefined)
    save()
    lastSave.current.then(read).then(
      (content) => {
        try {
          setForm({ ...parsePreferences(content), ...unsaved.current })
        } catch (error) {
          setLoadError(errorText(error))
        }
      },
      (error: unknown) => setLoadError(errorText(error)),
    )
  }, [save])

  useEffect(() => {
    reload()
    // A page that goes has no time to read the file again.
    const onPageHide = () => {
      const edits = takeUnsaved()
      if (edits) void write(edits)
    }
    window.addEventListener('pagehide', onPageHide)
    return () => {
      window.removeEventListener('pagehide', onPageHide)
      save()
    }
  }, [reload, save])

  const change = (edits: Partial<PreferencesFormState>) => {
    setForm((form) => form && { ...form, ...edits })
    Object.assign(unsaved.current, edits)
    clearTimeout(timer.current)
    timer.current = setTimeout(save, SAVE_DELAY_MS)
  }

  return { form, path, loadError, saveError, reload, change }
}
