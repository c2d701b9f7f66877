import type { Root, RootContent } from 'mdast'

/** Tells the code at the end of a text from that before it: while a text grows, only the last one can be unfinished. */
export function remarkLastCode() {
  return (tree: Root) => {
    let last: Root | RootContent | undefined = tree
    while (last && 'children' in last) last = last.children.at(-1)
    if (last?.type === 'code') last.data = { ...last.data, hProperties: { isLast: true } }
  }
}
