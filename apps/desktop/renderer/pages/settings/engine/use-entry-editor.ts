import { useState } from 'react'

interface Editing<Draft, Entry> {
  /** Tells one opening of the editor from the next. */
  id: number
  start: Draft
  /** None for a new one. */
  entry?: Entry
}

/** Whether the editor under a list is open, and for which of its entries. */
export function useEntryEditor<Draft, Entry>() {
  const [editing, setEditing] = useState<Editing<Draft, Entry>>()
  return {
    editing,
    open: (start: Draft, entry?: Entry) => setEditing((last) => ({ id: (last?.id ?? 0) + 1, start, entry })),
    /** Leaves alone what was opened meanwhile. */
    close: () => setEditing((now) => (now === editing ? undefined : now)),
  }
}
