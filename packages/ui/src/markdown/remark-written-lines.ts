import type { Root, RootContent } from 'mdast'

/** Ends each line where its writer did, as in the address and the greeting of a letter. */
export function remarkWrittenLines() {
  return (tree: Root) => endLines(tree)
}

function endLines(parent: { children: RootContent[] }): void {
  parent.children = parent.children.flatMap((node) => {
    if ('children' in node) endLines(node)
    if (node.type !== 'text') return [node]
    return node.value
      .split('\n')
      .flatMap((value, i): RootContent[] => [
        ...(i > 0 ? [{ type: 'break' as const }] : []),
        ...(value ? [{ ...node, value }] : []),
      ])
  })
}
