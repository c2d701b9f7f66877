import type { List, Root, RootContent } from 'mdast'

/**
 * Lists keep the numbers that were written. Counted on from the first, ranks such as 1, 1, 3 would become others, and so
 * would days and years where a line begins with them: "3. März", "2026. március".
 */
export function remarkListNumbers() {
  return (tree: Root, file: unknown) => keepNumbers(tree, String(file))
}

function keepNumbers(parent: { children: RootContent[] }, source: string): void {
  for (const node of parent.children) {
    if (node.type === 'list' && node.ordered) numberItems(node, source)
    if ('children' in node) keepNumbers(node, source)
  }
}

function numberItems({ children }: List, source: string): void {
  const numbers = children.map(({ position }) => parseInt(source.slice(position?.start.offset), 10))
  // Whoever writes 1. before each item leaves the counting to the page.
  if (numbers.every((number) => number === 1)) return
  children.forEach((item, i) => {
    const isCountedOn = i === 0 || numbers[i] === numbers[i - 1]! + 1
    if (!isCountedOn) item.data = { ...item.data, hProperties: { value: String(numbers[i]) } }
  })
}
