import type { Root, RootContent } from 'mdast'
import { itemToText } from './remark-list-numbers'

/** No list's number. */
const CHANGE = /^[+-]\s+(?!\d+[.)]\s)\p{Sc}?\d/u

/**
 * In "+ 12 % North" and "- 5 % South" below it, the marks are signs: as those of lists, both would be the same. A list
 * with minus signs only can't be told from any other.
 */
export function remarkPlusSigns() {
  return (tree: Root, file: unknown) => keepSigns(tree, String(file))
}

function keepSigns(parent: { children: RootContent[] }, source: string): void {
  const marks = parent.children.map((node) => readMark(node, source))
  parent.children = parent.children.flatMap((node, i) => {
    if ('children' in node) keepSigns(node, source)
    const mark = marks[i]
    const isSign = mark && [marks[i - 1], mark, marks[i + 1]].includes('+')
    return isSign && node.type === 'list' ? node.children.flatMap((item) => itemToText(item, source)) : [node]
  })
}

/** Nothing unless all items of the list begin with figures. */
function readMark(node: RootContent, source: string): string | undefined {
  if (node.type !== 'list' || node.ordered) return undefined
  const starts = node.children.map(({ position }) => position?.start.offset ?? 0)
  const areChanges = starts.every((start) => CHANGE.test(source.slice(start, start + 20)))
  return areChanges ? source[starts[0]!] : undefined
}
