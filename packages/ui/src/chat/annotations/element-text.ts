/** The text of an element as people read it, without its buttons, and where each piece of it stands. */
export interface ElementText {
  text: string
  nodes: { node: Text; start: number }[]
  /** Those of tables that can be ordered and searched. */
  rows: { start: number; end: number }[]
}

const LEFT_OUT = '[data-search-exclude], style, script, svg'
/** What stands before and after their beginning is not one word, nor one figure. */
const APART = 'br, sup, p, div, li, td, th, pre, blockquote, h1, h2, h3, h4, h5, h6'
const ROWS = '.data-table tr'
const UNDRAWN_ROWS = '.data-table tbody tr:not([data-row])'
/** Stands in their place. */
export const UNDRAWN = '…'

export function readElementText(root: Element): ElementText {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT, (node) =>
    node instanceof Element && node.matches(LEFT_OUT) ? NodeFilter.FILTER_REJECT : NodeFilter.FILTER_ACCEPT,
  )
  const nodes: ElementText['nodes'] = []
  const rows: (ElementText['rows'][number] & { element: Node })[] = []
  let text = ''
  while (walker.nextNode()) {
    const node = walker.currentNode
    if (node instanceof Text) {
      nodes.push({ node, start: text.length })
      text += node.data
      const row = rows.at(-1)
      if (row?.element.contains(node)) row.end = text.length
    } else if ((node as Element).matches(UNDRAWN_ROWS)) text += ` ${UNDRAWN} `
    else if ((node as Element).matches(ROWS)) {
      if (/\S$/.test(text)) text += ' '
      rows.push({ element: node, start: text.length, end: text.length })
    } else if ((node as Element).matches(APART) && /\S$/.test(text)) text += ' '
  }
  return { text, nodes, rows }
}

export function rangeOf({ nodes }: ElementText, start: number, end: number): Range | undefined {
  const first = nodes.findLast((each) => each.start <= start)
  const last = nodes.findLast((each) => each.start < end)
  if (!first || !last) return undefined
  const range = document.createRange()
  range.setStart(first.node, Math.min(start - first.start, first.node.length))
  range.setEnd(last.node, Math.min(end - last.start, last.node.length))
  return range
}

/** Where a range begins and ends in the text; nothing when it holds none of it. */
export function offsetsOf({ text, nodes }: ElementText, range: Range) {
  const inside = nodes.filter(({ node }) => range.intersectsNode(node))
  const [first, last] = [inside[0], inside.at(-1)]
  if (!first || !last) return undefined
  let start = first.start + (range.startContainer === first.node ? range.startOffset : 0)
  let end = last.start + (range.endContainer === last.node ? range.endOffset : last.node.length)
  while (start < end && /\s/.test(text[start]!)) start++
  while (start < end && /\s/.test(text[end - 1]!)) end--
  return start < end ? { start, end } : undefined
}
