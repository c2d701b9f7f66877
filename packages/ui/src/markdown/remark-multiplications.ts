import type { Root, RootContent } from 'mdast'

const LETTER = /[A-Za-z0-9]/

/** A single star between two letters or digits multiplies, as in 12*30*1.1: taken for emphasis, it would be gone. */
export function remarkMultiplications() {
  return (tree: Root, file: unknown) => keepStars(tree, String(file))
}

function keepStars(parent: { children: RootContent[] }, source: string): void {
  parent.children = parent.children.flatMap((node) => {
    if ('children' in node) keepStars(node, source)
    const start = node.position?.start.offset
    const end = node.position?.end.offset
    if (node.type !== 'emphasis' || start === undefined || end === undefined) return [node]
    const multiplies = (place: number) =>
      source[place] === '*' && LETTER.test(source[place - 1] ?? '') && LETTER.test(source[place + 1] ?? '')
    if (!multiplies(start) && !multiplies(end - 1)) return [node]
    const star = { type: 'text' as const, value: '*' }
    return [star, ...node.children, star]
  })
}
