import type { MouseEvent } from 'react'
import { CURRENCY } from './written-figures'

/** Also a code, a time or an amount, such as 2024-10-27 02:30:00, -€1,234.50, -1.234,50 €, (1,234.50) or Fr. 99.50-. */
const FIGURE = new RegExp(
  String.raw`^[-+\u2212(]?(${CURRENCY}|[A-Z元]{0,3})\s?[-\u2212(]?\d(\S*|[\d\s.,:+-]*)(\s(%|${CURRENCY}|[A-Z]{1,3}))?$`,
  'u',
)

/** Marks a figure whole that is clicked twice: the browser leaves out its sign, and of -5 people would copy a 5. */
export function markFigure({ target }: MouseEvent): void {
  const cell = (target as Element).closest('td')
  const selection = getSelection()
  if (!cell || !selection?.rangeCount || !FIGURE.test(cell.textContent.trim())) return
  if (cell.contains(selection.getRangeAt(0).commonAncestorContainer)) selection.selectAllChildren(cell)
}
