import type { TableRow } from './table-types'
import { asText } from './table-values'
import { PLAIN_NUMBER } from './value-sizes'
import { createColumnReader } from './written-column'

export interface TableOrder {
  key: string
  isDescending: boolean
}

interface SizedRow {
  row: TableRow
  value: unknown
  size: number | undefined
}

/** By all of their digits: long ids differ where the program's own numbers don't. */
function compareSizes(a: SizedRow, b: SizedRow): number | undefined {
  if (a.size === undefined || b.size === undefined) return undefined
  if (a.size !== b.size) return a.size - b.size
  const [one, other] = [asText(a.value), asText(b.value)]
  if (one === other) return 0
  if (!PLAIN_NUMBER.test(one) || !PLAIN_NUMBER.test(other)) return undefined
  const decimals = Math.max(...[one, other].map((text) => text.split('.')[1]?.length ?? 0))
  const [first, second] = [one, other].map((text) => {
    const [whole = '', part = ''] = text.split('.')
    return BigInt(whole + part.padEnd(decimals, '0'))
  })
  return Number(first! - second!)
}

/** Some versions and codes look like numbers, and 1.10 is no less than 1.9. One with a third part tells them apart. */
const CODE = /^\d+\.\d+[.-]/

/** Numbers by their size, texts as people order them; empty cells stay at the end either way. */
export function sortRows(rows: TableRow[], { key, isDescending }: TableOrder, language: string): TableRow[] {
  const { compare } = new Intl.Collator(language, { numeric: true, sensitivity: 'base' })
  const isEmpty = (value: unknown) => value === null || value === undefined || value === ''
  const values = rows.map((row) => row[key])
  const read = createColumnReader(values, language)
  const sized = rows.map((row, i): SizedRow => ({ row, value: values[i], size: read(values[i]) }))
  const areCodes = sized.some(({ value, size }) => size === undefined && CODE.test(asText(value)))
  sized.sort((a, b) => {
    if (isEmpty(a.value) || isEmpty(b.value)) return Number(isEmpty(a.value)) - Number(isEmpty(b.value))
    const order = (areCodes ? undefined : compareSizes(a, b)) ?? compare(asText(a.value), asText(b.value))
    return isDescending ? -order : order
  })
  return sized.map(({ row }) => row)
}
