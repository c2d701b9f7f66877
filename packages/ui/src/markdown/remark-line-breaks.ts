import type { Root, RootContent } from 'mdast'

/** Shows the one tag that agents write inside of table cells; all others stay text. */
export function remarkLineBreaks() {
  return (tree: Root) => replaceBreaks(tree)
}

function replaceBreaks(parent: { children: RootContent[] }): void {
  parent.children = parent.children.map((node) => {
    if (node.type === 'html' && /^<br\s*\/?>$/i.test(node.value)) return { type: 'break' }
    if ('children' in node) replaceBreaks(node)
    return node
  })
}
