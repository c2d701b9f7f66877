/*
 * Rebuilds a list item as a paragraph that begins with its own marks, cut from the source by
 * offset so that 03. does not turn into 3. It walks down through lists that stand first in one
 * another, and what it passes on the way follows that paragraph.
 */
import type { ListItem, RootContent } from 'mdast'

/** A list item as the text that it was written as. A date such as "2026. 03. 05." holds lists in one another. */
export function itemToText(item: ListItem, source: string): RootContent[] {
  let { children } = item
  const below: RootContent[] = []
  while (children[0]?.type === 'list') {
    const [list, ...others] = children
    const [first, ...items] = list.children
    // The first item is unfolded, so the rest of a numbered list starts one later; a bullet list
    // has no start to raise.
    if (items.length > 0) below.unshift({ ...list, start: list.start && list.start + 1, children: items })
    below.push(...others)
    children = first!.children
  }
  const [first, ...others] = children
  const start = item.position?.start.offset
  const marksEnd = first?.position?.start.offset ?? item.position?.end.offset
  const marks = source.slice(start, marksEnd)
  const rest = [...others, ...below]
  const text = (value: string) => ({ type: 'text' as const, value })
  if (first?.type === 'paragraph') return [{ ...first, children: [text(marks), ...first.children] }, ...rest]
  // Without a paragraph the marks get one of their own, and a first child of another kind, such as
  // code, follows it.
  return [{ type: 'paragraph', children: [text(marks.trim())] }, ...(first ? [first] : []), ...rest]
}
