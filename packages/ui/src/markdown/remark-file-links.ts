import type { Image, Link, PhrasingContent, Root, RootContent } from 'mdast'

/** A file's name with blanks, which Markdown takes for no address; also with a part in brackets, as in "a (1).md". */
const FILE_LINK = /(!|(?<!\w))\[([^[\]\n]+)\]\(((?:[^()\n]|\([^()\n]*\))+\.[a-z]\w{0,7}(?:[#:][\w-]+)?)\)/gi

/** Agents write paths as they come to mind, and people call their files as they like. */
export function remarkFileLinks() {
  return (tree: Root) => linkFiles(tree)
}

function linkFiles(parent: { children: RootContent[] }): void {
  parent.children = parent.children.flatMap((node): RootContent[] => {
    if (node.type === 'text') return splitText(node.value)
    if ('children' in node && node.type !== 'link') linkFiles(node)
    return [node]
  })
}

function splitText(value: string): PhrasingContent[] {
  const parts: PhrasingContent[] = []
  let end = 0
  for (const { 0: written, 1: mark, 2: label = '', 3: url = '', index } of value.matchAll(FILE_LINK)) {
    const image: Image = { type: 'image', url, alt: label }
    const link: Link = { type: 'link', url, children: [{ type: 'text', value: label }] }
    if (index > end) parts.push({ type: 'text', value: value.slice(end, index) })
    parts.push(mark ? image : link)
    end = index + written.length
  }
  return end < value.length ? [...parts, { type: 'text', value: value.slice(end) }] : parts
}
