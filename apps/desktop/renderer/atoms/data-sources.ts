import { atom } from 'jotai'
import { atomFamily } from 'jotai-family'

export type DataSourceSelection =
  { mode: 'none' } | { mode: 'new' } | { mode: 'edit'; id: string } | { mode: 'view'; id: string }

/** The data source that the window works on, in all views that show one. */
export const dataSourceSelectionAtom = atom<DataSourceSelection>({ mode: 'none' })

/** Whoever changes data sources or their bindings raises it; whoever shows them loads them again. */
export const dataSourceRefreshAtom = atom(0)

/** Of each data source, the database that the user has chosen on a page. */
export const chosenDatabasesAtomFamily = atomFamily((_page: 'ontology' | 'dbaDiagnostics') =>
  atom<ReadonlyMap<string, string>>(new Map<string, string>()),
)
