/*
 * Demonstrates the record table on generated orders. The controls set the number of rows, the
 * filter, paging and the page size; the demo turns the count into data and hands the rest to the
 * table.
 */
import { useMemo } from 'react'
import { sortable } from '@/components/info/table-cells'
import { recordColumns } from '@/components/ui/record-table/record-columns'
import { RecordTable } from '@/components/ui/record-table/RecordTable'
import { entry } from '../entry'

interface Order {
  id: number
  region: string
  total: number
}

const column = recordColumns<Order>()
/**
 * Defined outside the component so that the table gets the same array at each render rather than
 * seemingly new columns.
 */
const COLUMNS = [
  column.accessor('id', { header: sortable('Number'), minSize: 80 }),
  column.accessor('region', { header: sortable('Region'), meta: { fillWidth: true, truncate: true } }),
  column.accessor('total', { header: sortable('Total'), minSize: 100 }),
]
const REGIONS = ['North America', 'Europe', 'Asia Pacific']

interface RecordTableDemoProps {
  count: number
  globalFilter: string
  pagination: boolean
  pageSize: number
}

function RecordTableDemo({ count, pageSize, ...props }: RecordTableDemoProps) {
  // The rows depend only on their index, so the same count gives the same table. Regions take
  // turns, and the totals run 0, 37, 74, 10, which leaves the column unsorted until somebody sorts
  // it. They first repeat after 101 rows.
  const data = useMemo(
    () =>
      Array.from({ length: Math.max(0, count) }, (_, i) => ({
        id: i + 1,
        region: REGIONS[i % REGIONS.length]!,
        total: (i * 37) % 101,
      })),
    [count],
  )
  // A new page size changes the `key` and mounts a fresh table, which discards its state, such as
  // the page reached.
  return (
    <div className="w-full p-6">
      <RecordTable key={pageSize} columns={COLUMNS} data={data} pageSize={pageSize} {...props} />
    </div>
  )
}

export const tableComponents = [
  entry({
    id: 'record-table',
    name: 'RecordTable',
    category: 'Controls',
    description: 'A list of records to sort, search and page through',
    component: RecordTableDemo,
    layout: 'top',
    props: [
      { name: 'count', control: { type: 'number', min: 0 }, defaultValue: 51 },
      { name: 'globalFilter', control: { type: 'string', placeholder: 'Search' }, defaultValue: '' },
      { name: 'pagination', control: { type: 'boolean' }, defaultValue: true },
      { name: 'pageSize', control: { type: 'number', min: 1 }, defaultValue: 10 },
    ],
    variants: [
      { name: 'All rows', props: { pagination: false } },
      { name: 'Nothing found', props: { globalFilter: 'nowhere' } },
      { name: 'Empty', props: { count: 0 } },
    ],
  }),
]
