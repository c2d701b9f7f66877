import { errorText } from '@lumet/core/error-text'
import {
  parsePreferences,
  type PreferencesFormState,
} from '@lumet/shared/config/preferences/preferences-form'
import { useStore } from 'jotai'
import { useCallback, useEffect, useRef, useState } from 'react'
import { windowWorkspaceIdAtom, workspacesAtom } from '@/atoms/window-state'
import { requireSuccess } from '@/lib/require-success'
import { forgetBegunForm, keepBegunForm, readBegunForm } from '@/lib/storage/begun-forms'
import { describeReason, sayWhyNot } from '@/operations/say-why-not'

const SAVE_DELAY_MS = 500

/** Of the server that a page began with: each has its own preferences, and the window may go to another meanwhile. */
function useFirstServer() {
  const store = useStore()
  const [workspaceId] = useState(() => store.get(windowWorkspaceIdAtom))
  return useCallback(() => {
    const urlOf = (id: string | null) =>
      store.get(workspacesAtom).find((workspace) => workspace.id === id)?.remoteServer?.url ?? ''
    const url = urlOf(workspaceId)
    return { unsavedForm: `preferences ${url}`, isLeft: urlOf(store.get(windowWorkspaceIdAtom)) !== url }
  }, [store, workspaceId])
}

/** What the user writes is saved when they pause, and when they leave. */
export function usePreferencesForm() {
  const getServer = useFirstServer()
  const [form, setForm] = useState<PreferencesFormState>()
  const [path, setPath] = useState<string>()
  const [loadError, setLoadError] = useState<string>()
  const [saveError, setSaveError] = useState<string>()
  const unsaved = useRef<Partial<PreferencesFormState>>(readBegunForm(getServer().unsavedForm) ?? {})
  const lastSave = useRef(Promise.resolve())
  const isLeft = useRef(false)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)

  const read = async () => {
    const { content, path } = await window.desktopApi.readPreferences()
    setPath(path)
    return content
  }
  /** The edited fields alone: others write into the file too. */
  const write = (edits: Partial<PreferencesFormState>) =>
    requireSuccess(window.desktopApi.editPreferences(edits))
  const takeUnsaved = () => {
    clearTimeout(timer.current)
    const edits = unsaved.current
    unsaved.current = {}
    return Object.keys(edits).length > 0 ? edits : undefined
  }

  const save = useCallback(() => {
    // One after the other, so that the last word counts.
    lastSave.current = lastSave.current.then(async () => {
      const edits = takeUnsaved()
      if (!edits) return
      const { unsavedForm } = getServer()
      try {
        if (getServer().isLeft) throw new Error('The window has gone to another server.')
        await write(edits)
        forgetBegunForm(unsavedForm)
        setSaveError(undefined)
      } catch (error) {
        // The next change tries again with all that is not saved.
        unsaved.current = { ...edits, ...unsaved.current }
        setSaveError(describeReason(error))
        keepBegunForm(unsavedForm, unsaved.current)
        if (isLeft.current) sayWhyNot(error, 'toast.settingNotSaved')
      }
    })
  }, [getServer])

  const reload = useCallback(() => {
    setLoadError(undefined)
    save()
    // No save in between: what it takes along would be missing in what is read.
    lastSave.current = lastSave.current.then(read).then(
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
    isLeft.current = false
    reload()
    // Agents and other windows write there too: a text that they changed must not be replaced by an older one.
    const stopFollowing = window.desktopApi.onPreferencesChanged(reload)
    const onPageHide = () => {
      const edits = takeUnsaved()
      if (edits) void write(edits)
    }
    window.addEventListener('pagehide', onPageHide)
    return () => {
      stopFollowing()
      window.removeEventListener('pagehide', onPageHide)
      isLeft.current = true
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
