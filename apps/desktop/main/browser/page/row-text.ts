import type { Pane } from '../../../shell/shell-types'
import type { ElementPlace } from './element-refs'
import { callOn } from './elements'
import { SECRET, tidyText, UNSEEN } from './page-copy'
import { CHANGING } from './row-names'
import type { Row } from './rows'

/** For functions that run in a page with an element as `this`: what can be read in its row, and whether that is still the same. */
export const READ_ROW = `
  const tidyText = ${tidyText}
  // With what stands in the slots of components.
  const childrenOf = (node) => {
    const slotted = node.assignedNodes?.() ?? []
    const children = slotted.length > 0 ? slotted : (node.shadowRoot ?? node).childNodes
    return [...children].filter((child) => child.nodeType !== Node.COMMENT_NODE)
  }
  const parentOf = (node) => node.assignedSlot ?? node.parentElement ?? node.getRootNode().host
  const readText = (node) => {
    if (node.nodeType === Node.TEXT_NODE) return node.data
    if (node.matches('script, style, noscript, template, option')) return ''
    const name = (node.getAttribute('aria-label') ?? '') + (node.getAttribute('alt') ?? '')
    const isHidden = ${UNSEEN}.test(node.type) || [...node.attributes].some(({ value }) => ${SECRET}.test(value))
    const isField = node.matches('input, textarea')
    const isUnread = node === this ? node.matches('input, textarea, [contenteditable]') : isField && isHidden
    const inner = isUnread ? '' : isField ? node.value : childrenOf(node).map(readText).join('')
    return '|' + name + '|' + inner + '|'
  }
  const readRow = ({ levels, before, after }) => {
    let top = this
    for (; levels > 0 && top; levels--) top = parentOf(top)
    if (!top) return ''
    const siblings = before + after > 0 && parentOf(top) ? childrenOf(parentOf(top)) : [top]
    const at = siblings.indexOf(top)
    return tidyText(siblings.slice(Math.max(at - before, 0), at + after + 1).map(readText).join(''))
  }
  const isSameRow = (row) => {
    const toName = (text) => text.replace(new RegExp(${JSON.stringify(CHANGING)}[row.exactness], 'gu'), '')
    return !row || toName(readRow(row)) === toName(row.text)
  }
`

/** How an error says that nothing was done yet, and another look may help. */
export const PAGE_CHANGED = 'Nothing was done: the page changes each time.'

/** What can be read in the row now, if that is another thing. */
export const readOther = (pane: Pane, place: ElementPlace, row: Row): Promise<string | null> =>
  callOn(pane, place, `function (row) { ${READ_ROW} return isSameRow(row) ? null : readRow(row) }`, row)

/** Calls a function on the element, unless its row shows another thing by then. */
export async function callInRow<Result>(
  pane: Pane,
  place: ElementPlace,
  row: Row | undefined,
  source: string,
  ...args: unknown[]
): Promise<Result> {
  const inRow = `function (row, ...args) {
    ${READ_ROW}
    return isSameRow(row) ? { result: (${source}).apply(this, args) } : null
  }`
  const answer = await callOn<{ result: Result } | null>(pane, place, inRow, row, ...args)
  if (!answer) throw new Error(PAGE_CHANGED)
  return answer.result
}
