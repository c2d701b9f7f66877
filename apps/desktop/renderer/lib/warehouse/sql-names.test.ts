/*
 * Checks which names are offered at a place in a query, and which of them need quotes. Each query
 * marks the place with a bar, and the expected lists hold everything that can stand there in the
 * order of the result: what is already typed, such as `ord`, does not narrow them.
 */
import { expect, test } from 'vitest'
import { findSqlNames, quoteSqlName } from './sql-names'

/**
 * `orders` exists twice with different columns, so a result shows which schema was chosen.
 */
const SCHEMAS = {
  archive: { orders: ['old_id'] },
  public: { orders: ['id', 'status'], 订单: ['编号', '金额'] },
  sales: { 'Order items': ['quantity'] },
}
/**
 * `archive` is not on the search path: its tables are not offered without the schema, and a bare
 * `orders` means that of `public`.
 */
const DATABASE = { schemas: SCHEMAS, searchPath: ['public', 'sales'] }

/** The place is marked by a bar. */
function namesAt(marked: string): string[] {
  // The bar's index is also the place in the text once the bar is taken out.
  const place = marked.indexOf('|')
  return findSqlNames(marked.replace('|', ''), place, DATABASE).names.map(({ name }) => name)
}

// With `a` naming a table both outside and inside the brackets of `exists`, the inner one counts
// only within them: there `a.` gives `id` and `status`, outside it gives the columns of `订单`.
test.each([
  ['select |', ['archive', 'public', 'sales']],
  ['select * from ord|', ['orders', '订单', 'Order items', 'archive', 'public', 'sales']],
  ['select * from 订单 d, "|', ['d', 'orders', '订单', 'Order items', 'archive', 'public', 'sales']],
  ['select * from public.or|', ['orders', '订单']],
  ['select * from public.订|', ['orders', '订单']],
  ['select public.订单.|', ['编号', '金额']],
  ['select * from sales."Order items".|', ['quantity']],
  ['select * from sales."Order items" i where i.|', ['quantity']],
  ['select "o".| from public.orders o', ['id', 'status']],
  ['select o.st| from public.orders o where true', ['id', 'status']],
  ['select 单.金| from public.订单 as 单', ['编号', '金额']],
  ['select * from orders where orders.|', ['id', 'status']],
  ['select * from (select x.| from public.orders x) y', ['id', 'status']],
  ['select x.| from (select 1 from public.orders x) y', []],
  ['select a.| from public.订单 a where exists (select 1 from public.orders a)', ['编号', '金额']],
  ['select 1 from public.订单 a where exists (select a.| from public.orders a)', ['id', 'status']],
  ['select | from public.orders o, public.订单 d', ['o', 'd', 'archive', 'public', 'sales']],
  ['select 1 from public.orders o; select o.|', []],
  ['select 1, o.| from orders o', ['id', 'status']],
  ['select id, status from orders o where o.|', ['id', 'status']],
  [`select '(";' -- don't\n, o.| from orders /* all */ o`, ['id', 'status']],
])('%s', (marked, names) => expect(namesAt(marked)).toEqual(names))

test('names are quoted only where they must be', () => {
  expect(['orders', '订单', 'Order items', 'a"b', '2025', 'user'].map(quoteSqlName)).toEqual([
    'orders',
    '订单',
    '"Order items"',
    '"a""b"',
    '"2025"',
    '"user"',
  ])
})
