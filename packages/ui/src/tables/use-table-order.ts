import { useMemo, useState } from 'react'
import { useShownLanguage } from '../lib/shown-language'
import type { TableColumn, TableRow } from './table-types'
import { sortRows, type TableOrder } from './sort-rows'

export interface OrderedRows {
  rows: TableRow[]
  order: TableOrder | undefined
  /** Ascending, descending, and as they came. */
  turnOrder: (key: string) => void
}

/** Whoever shows or copies the same rows in several places holds their order for all of them. */
export function useTableOrder(columns: TableColumn[], rows: TableRow[]): OrderedRows {
  const language = useShownLanguage()
  const [order, setOrder] = useState<TableOrder>()
  const decimal = columns.find(({ key }) => key === order?.key)?.decimal
  const sorted = useMemo(
    () => (order ? sortRows(rows, order, language, decimal) : rows),
    [rows, order, language, decimal],
  )
  const turnOrder = (key: string) =>
    setOrder((before) => {
      if (before?.key !== key) return { key, isDescending: false }
      return before.isDescending ? undefined : { key, isDescending: true }
    })
  return { rows: sorted, order, turnOrder }
}
