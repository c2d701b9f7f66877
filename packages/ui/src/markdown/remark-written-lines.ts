import type { Root, RootContent } from 'mdast'

/** Ends each line where its writer did, as in the address and the greeting of a letter. */
export function remarkWrittenLines() {
  return (tree: Root) => endLines(tree)
}

function endLines(parent: { children: RootContent[] }): void {
  parent.children = parent.children.flatMap((node, i, siblings) => {
    if ('children' in node) endLines(node)
    if (node.type !== 'text') return [node]
    // Many a model writes <br>, and then a new line all the same.
    const text = siblings[i - 1]?.type === 'break' ? node.value.replace(/^\n/, '') : node.value
    return text
      .split('\n')
      .flatMap((value, i): RootContent[] => [
        ...(i > 0 ? [{ type: 'break' as const }] : []),
        ...(value ? [{ ...node, value }] : []),
      ])
  })
}
