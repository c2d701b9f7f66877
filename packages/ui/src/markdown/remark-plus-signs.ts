import type { Parent, Root, RootContent } from 'mdast'
import { itemToText } from './list-item-text'

/** No list's number. */
const CHANGE = /^[+-]\s+(?!\d+[.)]\s)\p{Sc}?\d/u

/**
 * In "+ 12 % North" and "- 5 % South" below it, the marks are signs: as those of lists, both would be the same. A list
 * with minus signs only can't be told from any other.
 */
export function remarkPlusSigns() {
  return (tree: Root, file: unknown) => keepSigns(tree, String(file))
}

function keepSigns(parent: Parent, source: string): void {
  const marks = parent.children.map((node) => readMark(node, source))
  parent.children = parent.children.flatMap((node, i) => {
    if ('children' in node) keepSigns(node, source)
    const mark = marks[i]
    const isSign = mark && ([marks[i - 1], mark, marks[i + 1]].includes('+') || isBehindMark(node, parent))
    return isSign && node.type === 'list' ? node.children.flatMap((item) => itemToText(item, source)) : [node]
  })
}

/** In "1. - 5 % North", nobody begins a list within the list. */
const isBehindMark = (node: RootContent, parent: Parent) =>
  parent.type === 'listItem' &&
  node.type === 'list' &&
  node.children.length === 1 &&
  node.position?.start.line === parent.position?.start.line

/** Nothing unless all items of the list begin with figures. */
function readMark(node: RootContent, source: string): string | undefined {
  if (node.type !== 'list' || node.ordered) return undefined
  const starts = node.children.map(({ position }) => position?.start.offset ?? 0)
  const areChanges = starts.every((start) => CHANGE.test(source.slice(start, start + 20)))
  return areChanges ? source[starts[0]!] : undefined
}
