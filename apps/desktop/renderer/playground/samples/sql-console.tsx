/*
 * Runs the SQL editor dialog on canned replies, which are put on the window's API object as the
 * module loads and so are in place before the dialog renders.
 */
import { useState } from 'react'
import { SqlEditorDialog } from '@/components/warehouse/SqlEditorDialog'

/**
 * Row 3, for instance, has a null customer and the amount '70.00', from 17.5 * 4. Days restart at
 * 01 with row 28.
 */
const ORDERS = Array.from({ length: 40 }, (_, index) => ({
  order_id: 1000 + index,
  customer: ['Ada', '陈方', 'Emil', null][index % 4],
  amount: (17.5 * (index + 1)).toFixed(2),
  ordered_at: `2026-03-${String(1 + (index % 28)).padStart(2, '0')} 10:15:00`,
}))
const COLUMNS = Object.keys(ORDERS[0]!).map((name) => ({
  table_schema: 'public',
  table_name: 'orders',
  column_name: name,
  place: 1,
}))

/**
 * The order of the checks counts: EXPLAIN gets a plan even for a missing table, and text with
 * `table_schema` gets the columns instead of the orders.
 */
async function answer(_workspaceId: string, sql: string) {
  if (sql.startsWith('EXPLAIN'))
    return { success: true, result: '[{"QUERY PLAN":"Seq Scan on orders"}]' } as const
  if (sql.includes('missing'))
    return {
      success: false,
      error: 'relation "missing" does not exist (line 1, position 15)',
    } as const
  return { success: true, result: JSON.stringify(sql.includes('table_schema') ? COLUMNS : ORDERS) } as const
}
Object.assign(window.desktopApi, {
  executeTavrelSql: answer,
  stopTavrelSql: () => Promise.resolve({ success: true }),
  getTavrelDataSources: () => Promise.resolve([]),
  getBoundTavrelDataSource: () => Promise.resolve({ name: 'Shop', database: 'orders' }),
})

export default function SqlConsole() {
  const [isOpen, setIsOpen] = useState(true)
  return (
    <div className="h-screen bg-background">
      <button type="button" onClick={() => setIsOpen(true)}>
        Open
      </button>
      <SqlEditorDialog open={isOpen} onClose={() => setIsOpen(false)} workspaceId="ws-1" />
    </div>
  )
}
