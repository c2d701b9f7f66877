import { useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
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
  const { i18n } = useTranslation()
  const [order, setOrder] = useState<TableOrder>()
  const decimal = columns.find(({ key }) => key === order?.key)?.decimal
  const sorted = useMemo(
    () => (order ? sortRows(rows, order, i18n.language, decimal) : rows),
    [rows, order, i18n.language, decimal],
  )
  const turnOrder = (key: string) =>
    setOrder((before) => {
      if (before?.key !== key) return { key, isDescending: false }
      return before.isDescending ? undefined : { key, isDescending: true }
    })
  return { rows: sorted, order, turnOrder }
}
