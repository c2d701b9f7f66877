/*
 * Gives a stable callback that selects the mode for a new data source first, and then opens the
 * view that shows it.
 */
import { useSetAtom } from 'jotai'
import { useCallback } from 'react'
import { dataSourceSelectionAtom } from '@/atoms/data-sources'
import { navigate, routes } from '@/navigation/navigate'

/** Opens the form for a new data source. */
export function useAddDataSource(): () => void {
  const select = useSetAtom(dataSourceSelectionAtom)
  return useCallback(() => {
    select({ mode: 'new' })
    navigate(routes.view.dataSources())
  }, [select])
}
