import type { TableColumn, TableRow } from './table-types'
import { formatCell } from './table-values'

/** More would hold the page up. */
const SAMPLE_ROWS = 100
const MIN_WIDTH = 60
const MAX_WIDTH = 360
/** Around a text; beside a label stands an arrow, too, and a badge has edges of its own. */
const SPACE = 26
const ARROW = 18
const BADGE_EDGES = 12

/** The font's size in a table, and that of the page by which it is given. */
const [TEXT_SIZE, PAGE_SIZE] = [13, 15]

/** Plus and minus are as wide as they are: dates hold many. */
const DIGITS = /[\d+-]/g

/** A table's digits are all alike wide. A canvas can't draw them so: its own may be narrower. */
function measureDigit(): number {
  const probe = document.createElement('span')
  probe.className = 'invisible absolute tabular-nums'
  probe.style.fontSize = `${TEXT_SIZE}px`
  probe.textContent = '0'.repeat(100)
  document.body.append(probe)
  const { width } = probe.getBoundingClientRect()
  probe.remove()
  return width / 100
}

let pen: CanvasRenderingContext2D | null | undefined

/** The widths in which the columns show their texts, as lengths of CSS. A long text is cut. */
export function measureColumns(columns: TableColumn[], rows: TableRow[], language: string): string[] {
  pen ??= document.createElement('canvas').getContext('2d')
  const { fontFamily } = getComputedStyle(document.body)
  const sample = rows.slice(0, SAMPLE_ROWS)
  const write = (weight: number) => {
    if (pen) pen.font = `${weight} ${TEXT_SIZE}px ${fontFamily}`
  }
  const digit = measureDigit()
  const measure = (text: string) => {
    const start = text.slice(0, 100)
    const others = start.replace(DIGITS, '')
    return (pen?.measureText(others).width ?? 0) + (start.length - others.length) * digit
  }
  write(600)
  const labels = columns.map(({ label }) => measure(label) + ARROW)
  write(400)
  return columns.map((column, index) => {
    const texts = sample.map((row) => measure(formatCell(row[column.key], column, language)))
    const edges = column.type === 'badge' ? BADGE_EDGES : 0
    const width = Math.max(labels[index]!, MIN_WIDTH - SPACE, Math.max(...texts) + edges) + SPACE
    return `${(Math.min(width, MAX_WIDTH) / PAGE_SIZE).toFixed(2)}rem`
  })
}
