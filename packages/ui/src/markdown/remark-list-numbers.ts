import type { List, ListItem, Root, RootContent } from 'mdast'
import { itemToText } from './list-item-text'

/** Lists keep the numbers that were written. Counted on from the first, ranks such as 1, 1, 3 would become others. */
export function remarkListNumbers() {
  return (tree: Root, file: unknown) => keepNumbers(tree, String(file))
}

function keepNumbers(parent: { children: RootContent[] }, source: string): void {
  parent.children = parent.children.flatMap((node) => {
    if (node.type !== 'list' || !node.ordered) return [node]
    const numbers = readNumbers(node.children, source)
    const parts: RootContent[] = []
    let list: List | undefined
    let isAfterText = false
    node.children.forEach((item, i) => {
      const goesOn = numbers[i] === numbers[i - 1]! + 1
      isAfterText = goesOn ? isAfterText : isText(item, numbers[i]!, source)
      if (isAfterText) {
        parts.push(...itemToText(item, source))
        list = undefined
      } else if (list) list.children.push(item)
      else parts.push((list = { ...node, start: numbers[i], children: [item] }))
    })
    for (const part of parts) if (part.type === 'list' && part.ordered) numberItems(part.children, source)
    return parts
  })
  for (const node of parent.children) if ('children' in node) keepNumbers(node, source)
}

/**
 * In German, Hungarian and Polish, the number belongs to the word behind it. That of a list is no text, and who copies
 * "3. März: 120" and "5. März: 80" would get the same day twice.
 */
const ORDINAL =
  /^\d+\.\s+\**(Januar|Februar|März|April|Mai|Juni|Juli|August|September|Oktober|November|Dezember|Quartal|Halbjahr|negyedév|félév|kwartał|półrocze)(?!\p{L})/u

const readNumbers = (items: ListItem[], source: string) =>
  items.map(({ position }) => {
    const start = position?.start.offset ?? 0
    return parseInt(source.slice(start, start + 20), 10)
  })

/**
 * An answer may be "1500." alone, and a sentence begin with a year. Beside a list there is no room for so many digits:
 * the first would lie under another mark, and nobody could copy them.
 */
function isText({ children, position }: ListItem, number: number, source: string): boolean {
  if (number !== 1 && (number > 999 || children.length === 0)) return true
  return ORDINAL.test(source.slice(position?.start.offset, position?.end.offset))
}

function numberItems(items: ListItem[], source: string): void {
  const numbers = readNumbers(items, source)
  // Whoever writes 1. or 0. before each item leaves the counting to the page.
  if (numbers[0]! <= 1 && items.every((_, i) => numbers[i] === numbers[0])) return
  items.forEach((item, i) => {
    const isCountedOn = i === 0 || numbers[i] === numbers[i - 1]! + 1
    if (!isCountedOn) item.data = { ...item.data, hProperties: { value: String(numbers[i]) } }
  })
}
