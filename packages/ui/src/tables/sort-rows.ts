import { findColumnDecimals } from './column-decimals'
import type { TableRow } from './table-types'
import { asText } from './table-values'
import { PLAIN_NUMBER, sizeOf } from './value-sizes'
import { CODE, createColumnReader, type ReadValue } from './written-column'
import type { DecimalSign } from './written-figures'

export interface TableOrder {
  key: string
  isDescending: boolean
}

interface SizedRow extends ReadValue {
  row: TableRow
}

/** By all of their digits: long ids differ where the program's own numbers don't. */
function compareSizes(a: SizedRow, b: SizedRow): number {
  if (a.size === undefined || b.size === undefined) {
    return Number(a.size === undefined) - Number(b.size === undefined)
  }
  if (a.size !== b.size) return a.size - b.size
  if (!PLAIN_NUMBER.test(a.text) || !PLAIN_NUMBER.test(b.text)) return 0
  const decimals = Math.max(...[a, b].map(({ text }) => text.split('.')[1]?.length ?? 0))
  const [first, second] = [a, b].map(({ text }) => {
    const [whole = '', part = ''] = text.split('.')
    return BigInt(whole + part.padEnd(decimals, '0'))
  })
  return Number(first! - second!)
}

/** 1.1 Plans and 1.10 Tests. */
function haveParts(texts: readonly string[]): boolean {
  const parts = new Set(texts.map((text) => /^\d+\.\d+(?=\s\p{L}{2})/u.exec(text)?.[0]))
  return [...parts].some((part) => part?.endsWith('.10') && parts.has(part.slice(0, -1)))
}

/** Whole amounts, such as 1.234 € beside 987 €. An order that took them for others would be seen. */
const haveThousands = (texts: readonly string[]) =>
  texts.some((text) => !PLAIN_NUMBER.test(text) && /^\D*\d+\.\d{3}\D*$/.test(text))

/** Nothing is known there. */
const EMPTY = /^([-\u2013\u2014]|n\/a)?$/i

/** Figures by their size and then texts, as people order them; empty cells stay at the end either way. */
export function sortRows(
  rows: TableRow[],
  { key, isDescending }: TableOrder,
  language: string,
  decimal?: DecimalSign,
): TableRow[] {
  const { compare } = new Intl.Collator(language, { numeric: true, sensitivity: 'base' })
  const isEmpty = (row: TableRow) => EMPTY.test(asText(row[key] ?? ''))
  const filled = rows.filter((row) => !isEmpty(row))
  const texts = filled.flatMap((row) => (typeof row[key] === 'string' ? row[key] : []))
  const likely = decimal ?? findColumnDecimals([texts])[0] ?? (haveThousands(texts) ? ',' : '.')
  const read = createColumnReader(texts, language, likely)
  const sized = filled.map((row): SizedRow => {
    const value = row[key]
    return {
      row,
      ...(typeof value === 'string' ? read(value) : { text: asText(value), size: sizeOf(value) }),
    }
  })
  const areCodes = sized.some(({ text, size }) => size === undefined && CODE.test(text)) || haveParts(texts)
  sized.sort((a, b) => {
    const order = (areCodes ? 0 : compareSizes(a, b)) || compare(a.text, b.text)
    return isDescending ? -order : order
  })
  return [...sized.map(({ row }) => row), ...rows.filter(isEmpty)]
}
