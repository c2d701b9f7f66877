/*
 * Puts stars back that the parser took for emphasis or strong text, judging by the source around
 * each such node. The shared tests decide whether the stars were meant as written.
 */
import { arePowersWritten, areStarsWritten } from '@lumet/core/written-stars'
import type { Root, RootContent } from 'mdast'

const MARKS: Partial<Record<string, { stars: string; areWritten: typeof areStarsWritten }>> = {
  emphasis: { stars: '*', areWritten: areStarsWritten },
  strong: { stars: '**', areWritten: arePowersWritten },
}

/** Stars that calculate, as in 12*30*1.1 and 2**10 + 2**5, would be gone if they were taken for emphasis. */
export function remarkMultiplications() {
  return (tree: Root, file: unknown) => keepStars(tree, String(file))
}

function keepStars(parent: { children: RootContent[] }, source: string): void {
  parent.children = parent.children.flatMap((node) => {
    // Inner nodes come first, as the children spread below are not visited again.
    if ('children' in node) keepStars(node, source)
    const start = node.position?.start.offset
    const end = node.position?.end.offset
    const mark = MARKS[node.type]
    if (!mark || !('children' in node) || start === undefined || end === undefined) return [node]
    const { stars, areWritten } = mark
    // Underscores make the same nodes, so the source has to show a star.
    if (source[start] !== '*' || !areWritten(source[start - 1], source.slice(start, end), source[end]))
      return [node]
    const sign = { type: 'text' as const, value: stars }
    // In 12*30*1.1 the emphasis around 30 gives way to three nodes: a star, 30 and a star.
    return [sign, ...node.children, sign]
  })
}
