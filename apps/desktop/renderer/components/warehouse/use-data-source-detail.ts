/*
 * Holds the state behind the page of one data source: its form, the answer of a connection test
 * and the action under way. When the shared selection or the loaded list changes, the form is
 * filled anew during rendering, and a begun form from storage goes before the record's own values.
 * Saving and deleting forget that begun form, move the selection on and raise the refresh counter.
 * Their calls take time, so they check at the end whether the selection is still the one they
 * started with.
 */
import type {
  TavrelConnectionTestResult,
  TavrelDataSourceConfig,
  TavrelDataSourceRecord,
} from '@lumet/shared/warehouse/data-source-types'
import { useStableCallbacks } from '@lumet/ui/lib/use-stable-callbacks'
import { useAtom, useAtomValue, useSetAtom } from 'jotai'
import { useEffect, useState } from 'react'
import { toast } from 'sonner'
import {
  dataSourceRefreshAtom,
  dataSourceSelectionAtom,
  type DataSourceSelection,
} from '@/atoms/data-sources'
import { windowServerUrlAtom, windowWorkspaceIdAtom } from '@/atoms/window-state'
import { useDataSources } from '@/hooks/use-data-sources'
import { isEdited, keepEdits, keysOf, type EditedForm } from '@/lib/keep-edits'
import { forgetBegunForm, keepBegunForm, readBegunForm } from '@/lib/storage/begun-forms'
import { sayWhyNot } from '@/operations/say-why-not'
import { EMPTY_FORM, toConfig, toForm, type DataSourceFormData } from './data-source-form'

/** A colleague may change the other fields before this page hears of it. */
function pickChanges(
  config: Omit<TavrelDataSourceConfig, 'password'>,
  record: TavrelDataSourceRecord,
): Partial<TavrelDataSourceConfig> {
  // The record takes the same way through form and config as the typed values, so a mere
  // difference in writing, such as full-width characters in the host, does not count as a change.
  const { password: _none, ...saved } = toConfig(toForm(record))
  const changed = keysOf(saved).filter((key) => isEdited({ form: config, saved }, key))
  return Object.fromEntries(changed.map((key) => [key, config[key]]))
}

/** One that this page does not know yet was made elsewhere, or is gone: then the next list lacks it, too. */
function useIsGone(id: string | undefined, records: TavrelDataSourceRecord[] | undefined): boolean {
  const refresh = useSetAtom(dataSourceRefreshAtom)
  const isKnown = records?.some((one) => one.id === id) === true
  const isUnknown = Boolean(id && records && !isKnown)
  const [missed, setMissed] = useState<{ id?: string; records: typeof records }>()
  // Set while rendering, this remembers the list in which the id was first missing. That list
  // alone proves nothing; the id counts as gone when a different list lacks it as well.
  if (isUnknown && missed?.id !== id) setMissed({ id, records })
  if (isKnown && missed) setMissed(undefined)
  useEffect(() => {
    // The list is deliberately no dependency of this effect: otherwise each new list without the
    // id would ask for yet another one.
    if (isUnknown) refresh((count) => count + 1)
  }, [isUnknown, id, refresh])
  return isUnknown && missed?.id === id && missed?.records !== records
}

/** What the page of one data source shows, and what its buttons do. */
export function useDataSourceDetail() {
  const [selection, setSelection] = useAtom(dataSourceSelectionAtom)
  const refresh = useSetAtom(dataSourceRefreshAtom)
  const records = useDataSources()
  const workspaceId = useAtomValue(windowWorkspaceIdAtom)
  const [form, setForm] = useState<DataSourceFormData>(EMPTY_FORM)
  const [result, setResult] = useState<TavrelConnectionTestResult>()
  const [busy, setBusy] = useState<'saving' | 'testing' | null>(null)
  const id = 'id' in selection ? selection.id : undefined
  const record = records?.find((one) => one.id === id)
  const server = useAtomValue(windowServerUrlAtom)
  // The server is part of the key, so a form begun on one server is not filled in on another.
  const begunForm = {
    new: `data source of ${server}`,
    edit: `data source ${id} of ${server}`,
    view: '',
    none: '',
  }[selection.mode]

  // Choosing the shown one again also starts afresh.
  const [shown, setShown] = useState<{ selection: DataSourceSelection; records: typeof records }>()
  // Remembering the pair first ends the repetition, as React renders again at once after state is
  // set here. An effect would show the former source's values for a moment.
  if (shown?.selection !== selection || shown.records !== records) {
    setShown({ selection, records })
    const begun = readBegunForm<EditedForm<DataSourceFormData>>(begunForm)
    // A newer list may arrive while somebody types. The begun form is then merged with the
    // record's present values, and is taken as it is when there is no record.
    if (begun) setForm(record ? keepEdits(begun, toForm(record)) : begun.form)
    else if (record) setForm(toForm(record))
    else if (!id) setForm(EMPTY_FORM)
    if (record || !id) setResult(undefined)
  }

  // The functions below see the selection of the render they were made in; this one gives the
  // latest, so that both can be compared after waiting.
  const { getNewest } = useStableCallbacks({ getNewest: () => selection })
  const isGone = useIsGone(id, records)

  function changeForm(next: DataSourceFormData): void {
    setForm(next)
    // The values from which the editing began are kept as well, since a typed field can only be
    // told from an untouched one by comparing the two.
    keepBegunForm(begunForm, { form: next, saved: record ? toForm(record) : EMPTY_FORM })
  }

  /** Ends adding, changing or deleting, during which another data source may have been selected. */
  function leaveForm(next: DataSourceSelection): void {
    forgetBegunForm(begunForm)
    if (getNewest() === selection) setSelection(next)
  }

  async function save(): Promise<void> {
    const { password, ...config } = toConfig(form)
    if (![config.name, config.host, config.user, config.database].every(Boolean)) return
    setBusy('saving')
    try {
      // A password is sent in an update only if one was typed, so an empty field does not
      // overwrite the stored one. Without a loaded record there is nothing to compare with, and
      // the other fields are sent whole.
      const saved = id
        ? await window.desktopApi.updateTavrelDataSource(id, {
            ...(record ? pickChanges(config, record) : config),
            ...(password && { password }),
          })
        : await window.desktopApi.createTavrelDataSource({ ...config, password })
      // Who adds a first one means to use it here.
      if (saved && workspaceId && records?.length === 0)
        await window.desktopApi.bindTavrelDataSource(workspaceId, saved.id)
      // Of one that somebody has deleted, the page says so.
      leaveForm({ mode: 'view', id: saved?.id ?? id! })
      refresh((count) => count + 1)
    } catch (error) {
      console.error('Failed to save:', error)
      sayWhyNot(error, 'toast.failedToSaveSetting', { setting: config.name })
    } finally {
      setBusy(null)
    }
  }

  async function test(): Promise<void> {
    setBusy('testing')
    setResult(undefined)
    // A rejected call becomes a failed result, so it is shown like a refused connection and busy
    // is still cleared.
    const answer = await window.desktopApi
      .testTavrelDataSource(toConfig(form))
      .catch((error: Error): TavrelConnectionTestResult => ({ success: false, error: error.message }))
    setBusy(null)
    // Another data source must not show this one's answer.
    if (getNewest() === selection) setResult(answer)
  }

  async function remove(): Promise<void> {
    if (!id) return
    try {
      await window.desktopApi.deleteTavrelDataSource(id)
      // The selection moves on before the refresh; otherwise the next list would lack the selected
      // id, and the page would report it as gone.
      leaveForm({ mode: 'none' })
      refresh((count) => count + 1)
    } catch (error) {
      console.error('Failed to delete:', error)
      toast.error((error as Error).message)
    }
  }

  const cancel = () => leaveForm(id ? { mode: 'view', id } : { mode: 'none' })
  return {
    selection,
    setSelection,
    record,
    isGone,
    form,
    changeForm,
    result,
    busy,
    save,
    cancel,
    test,
    remove,
  }
}
