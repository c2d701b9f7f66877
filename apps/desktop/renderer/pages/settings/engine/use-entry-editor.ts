import { useAtomValue } from 'jotai'
import { useState } from 'react'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { forgetBegunForm, keepBegunForm, readBegunForm } from '@/lib/storage/begun-forms'

interface Editing<Draft, Entry> {
  /** Tells one opening of the editor from the next. */
  id: number
  start: Draft
  /** None for a new one. */
  entry?: Entry
}

/**
 * Whether the editor under a list is open, and for which of its entries. Under its name, what is written there outlasts
 * a look at another page.
 */
export function useEntryEditor<Draft, Entry>(name: string) {
  const form = `${name} ${useAtomValue(windowWorkspaceIdAtom)}`
  const [editing, setEditing] = useState(() => readBegunForm<Editing<Draft, Entry>>(form))
  return {
    editing,
    open: (start: Draft, entry?: Entry) => setEditing((last) => ({ id: (last?.id ?? 0) + 1, start, entry })),
    keep: (draft: Draft) => keepBegunForm(form, { ...editing, start: draft }),
    /** Leaves alone what was opened meanwhile. */
    close: () => {
      if (readBegunForm<Editing<Draft, Entry>>(form)?.id === editing?.id) forgetBegunForm(form)
      setEditing((now) => (now === editing ? undefined : now))
    },
  }
}
