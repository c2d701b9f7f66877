import { definesLink } from '@lumet/core/link-definition'
import type { Root, RootContent } from 'mdast'

/** A line such as "[2024]: 120" says where no link leads, and would not be shown. */
export function remarkBracketedNames() {
  return (tree: Root, file: unknown) => keepLines(tree, String(file))
}

function keepLines(parent: { children: RootContent[] }, source: string): void {
  parent.children = parent.children.map((node) => {
    if ('children' in node) keepLines(node, source)
    if (node.type !== 'definition' || definesLink(node.url)) return node
    const value = source.slice(node.position?.start.offset, node.position?.end.offset)
    return { type: 'paragraph', children: [{ type: 'text', value }] }
  })
}
