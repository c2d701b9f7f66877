import { areStarsWritten } from '@lumet/core/written-stars'
import type { Root, RootContent } from 'mdast'

const LETTER = /[A-Za-z0-9]/

/**
 * Stars between letters or digits calculate, as in 12*30*1.1 and 2**10 + 2**5: taken for emphasis, they would be gone.
 * Two of them may also set a part of a word off, in which there is no blank and no other sign.
 */
export function remarkMultiplications() {
  return (tree: Root, file: unknown) => keepStars(tree, String(file))
}

function keepStars(parent: { children: RootContent[] }, source: string): void {
  parent.children = parent.children.flatMap((node) => {
    if ('children' in node) keepStars(node, source)
    const start = node.position?.start.offset
    const end = node.position?.end.offset
    const stars = { emphasis: '*', strong: '**' }[node.type as string]
    if (!stars || !('children' in node) || start === undefined || end === undefined) return [node]
    const calculates = (place: number) =>
      source.startsWith(stars, place) &&
      LETTER.test(source[place - 1] ?? '') &&
      LETTER.test(source[place + stars.length] ?? '')
    const places = [start, end - stars.length]
    // Behind a Chinese comma, the second sign begins what is set off: 2**10，**合计**.
    const isPower =
      /^\d\*\*\d/.test(source.slice(Math.max(0, start - 1), start + 3)) &&
      /[，、：；（]/.test(source[end - 3] ?? '')
    const isFormula =
      node.type === 'strong'
        ? (isPower || places.every(calculates)) && /[^A-Za-z0-9]/.test(source.slice(start + 2, end - 2))
        : source[start] === '*' && areStarsWritten(source[start - 1], source.slice(start, end), source[end])
    if (!isFormula) return [node]
    const sign = { type: 'text' as const, value: stars }
    return [sign, ...node.children, sign]
  })
}
