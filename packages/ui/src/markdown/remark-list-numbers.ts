import type { List, ListItem, Root, RootContent } from 'mdast'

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
    if (isText(node, parseInt(marks[0]!, 10)))
      return node.children.flatMap((item, i) => toText(item, marks[i]!))
    numberItems(node, marks)
    return [node]
  })
}

const readMark = (source: string, start = 0) => /\d+[.)]/.exec(source.slice(start, start + 20))?.[0] ?? ''

/**
 * An answer may be "1500." alone, and a sentence begin with a year. Beside a list there is no room for so many digits:
 * the first would lie under another mark, and nobody could copy them.
 */
const isText = ({ children }: List, first: number) =>
  first > 999 || (first !== 1 && children.length === 1 && children[0]?.children.length === 0)

function toText({ children: [first, ...others] }: ListItem, mark: string): RootContent[] {
  const text = (value: string) => ({ type: 'text' as const, value })
  if (first?.type === 'paragraph')
    return [{ ...first, children: [text(`${mark} `), ...first.children] }, ...others]
  return [{ type: 'paragraph', children: [text(mark)] }, ...(first ? [first] : []), ...others]
}

function numberItems({ children }: List, marks: string[]): void {
  const numbers = marks.map((mark) => parseInt(mark, 10))
  // Whoever writes 1. before each item leaves the counting to the page.
  if (numbers.every((number) => number === 1)) return
  children.forEach((item, i) => {
    const isCountedOn = i === 0 || numbers[i] === numbers[i - 1]! + 1
    if (!isCountedOn) item.data = { ...item.data, hProperties: { value: String(numbers[i]) } }
  })
}
