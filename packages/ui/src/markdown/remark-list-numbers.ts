import type { ListItem, Root, RootContent } from 'mdast'

/**
 * Lists keep the numbers that were written. Counted on from the first, ranks such as 1, 1, 3 would become others, and so
 * would days where a line begins with them: "3. März".
 */
export function remarkListNumbers() {
  return (tree: Root, file: unknown) => keepNumbers(tree, String(file))
}

function keepNumbers(parent: { children: RootContent[] }, source: string): void {
  parent.children = parent.children.flatMap((node) => {
    if ('children' in node) keepNumbers(node, source)
    if (node.type !== 'list' || !node.ordered) return [node]
    const marks = node.children.map(({ position }) => readMark(source, position?.start.offset))
    const numbers = marks.map((mark) => parseInt(mark, 10))
    const end = node.children.findIndex((item, i) => isText(item, numbers[i]!, numbers[i - 1]))
    const items = end < 0 ? node.children : node.children.slice(0, end)
    const texts = node.children.slice(items.length)
    numberItems(items, numbers)
    const list = items.length > 0 ? [{ ...node, children: items }] : []
    return [...list, ...texts.flatMap((item, i) => itemToText(item, marks[items.length + i]!))]
  })
}

const readMark = (source: string, start = 0) => /\d+[.)]/.exec(source.slice(start, start + 20))?.[0] ?? ''

/**
 * An answer may be "1500." alone, and a sentence begin with a year. Beside a list there is no room for so many digits:
 * the first would lie under another mark, and nobody could copy them.
 */
const isText = ({ children }: ListItem, number: number, before = 0) =>
  number !== 1 && number !== before + 1 && (number > 999 || children.length === 0)

/** A list item as the text that it was written as. */
export function itemToText({ children: [first, ...others] }: ListItem, mark: string): RootContent[] {
  const text = (value: string) => ({ type: 'text' as const, value })
  if (first?.type === 'paragraph')
    return [{ ...first, children: [text(`${mark} `), ...first.children] }, ...others]
  return [{ type: 'paragraph', children: [text(mark)] }, ...(first ? [first] : []), ...others]
}

function numberItems(items: ListItem[], numbers: number[]): void {
  // Whoever writes 1. before each item leaves the counting to the page.
  if (items.every((_, i) => numbers[i] === 1)) return
  items.forEach((item, i) => {
    const isCountedOn = i === 0 || numbers[i] === numbers[i - 1]! + 1
    if (!isCountedOn) item.data = { ...item.data, hProperties: { value: String(numbers[i]) } }
  })
}
