import { atom } from 'jotai'

export type DataSourceSelection =
  { mode: 'none' } | { mode: 'new' } | { mode: 'edit'; id: string } | { mode: 'view'; id: string }

/** The data source that the window works on, in all views that show one. */
export const dataSourceSelectionAtom = atom<DataSourceSelection>({ mode: 'none' })

/** Whoever changes data sources or their bindings raises it; whoever shows them loads them again. */
export const dataSourceRefreshAtom = atom(0)

/** Of each data source, the database whose semantic layer the user has chosen. */
export const ontologyDatabasesAtom = atom<ReadonlyMap<string, string>>(new Map<string, string>())
