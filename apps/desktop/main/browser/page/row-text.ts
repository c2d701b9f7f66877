import type { Pane } from '../../../shell/shell-types'
import type { ElementPlace } from './element-refs'
import { callOn } from './elements'

/** What stands in the element's row, the largest part of the page that holds none like it, and in the dialog around it. */
export const READ_ROW = `
  const describe = ({ textContent, ariaLabel }) => (ariaLabel ?? '') + textContent
  const readRow = () => {
    const nameAlike = (element) => describe(element).replace(/\\d+/g, '#')
    const name = nameAlike(this)
    const others = [...this.getRootNode().querySelectorAll(CSS.escape(this.localName))].filter(
      (each) => each !== this && each.childElementCount === this.childElementCount && nameAlike(each) === name,
    )
    let row = this
    const isOwn = (part) => part && !others.some((each) => part.contains(each))
    while (others.length > 0 && isOwn(row.parentElement)) row = row.parentElement
    const dialog = this.closest('dialog, [role=dialog], [role=alertdialog], [role=tooltip]')
    return describe(this) + row.textContent + (dialog?.textContent ?? '')
  }
`

export const readRow = (pane: Pane, place: ElementPlace): Promise<string> =>
  callOn(pane, place, `function () { ${READ_ROW} return readRow() }`)

/** How an error says that nothing was done yet, and another look may help. */
export const PAGE_CHANGED = 'The page has changed.'

/** Calls a function on the element, unless its row shows another text by then. */
export async function callInRow<Result>(
  pane: Pane,
  place: ElementPlace,
  row: string | undefined,
  source: string,
  ...args: unknown[]
): Promise<Result> {
  const inRow = `function (row, ...args) {
    ${READ_ROW}
    return row === undefined || readRow() === row ? { result: (${source}).apply(this, args) } : null
  }`
  const answer = await callOn<{ result: Result } | null>(pane, place, inRow, row, ...args)
  if (!answer) throw new Error(PAGE_CHANGED)
  return answer.result
}
