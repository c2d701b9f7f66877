import { findAddressEnd } from '@lumet/core/bare-address'
import type { Link, Root, RootContent } from 'mdast'
import type { Plugin } from 'unified'

type Parent = { children: RootContent[] }

/** An address that nobody marked as a link ends at the first full-width punctuation; what follows is Markdown again. */
export const remarkBareAddresses: Plugin<[], Root> = function () {
  const parse = (text: string) => this.parse(text) as Root
  return (tree, file) => endAddresses(tree, String(file), parse)
}

function endAddresses(parent: Parent, source: string, parse: (text: string) => Root): void {
  for (const [place, node] of parent.children.entries()) {
    const rest = node.type === 'link' ? findRest(node) : ''
    if (node.type === 'link' && rest) {
      const start = node.position!.end.offset! - rest.length
      const following = source.slice(start, parent.children.at(-1)!.position?.end.offset)
      const [paragraph, ...more] = parse(following).children
      const isInline = paragraph?.type === 'paragraph' && more.length === 0
      if (isInline) endAddresses(paragraph, following, parse)
      parent.children = [
        ...parent.children.slice(0, place),
        withoutRest(node, rest),
        ...(isInline
          ? paragraph.children
          : [{ type: 'text' as const, value: rest }, ...parent.children.slice(place + 1)]),
      ]
      return
    }
    if ('children' in node) endAddresses(node, source, parse)
  }
}

/** What a bare address has taken in; one that is marked takes more room than its label. */
function findRest({ children: [label], position }: Link): string {
  if (label?.type !== 'text' || !position) return ''
  const length = Number(position.end.offset) - Number(position.start.offset)
  return length === label.value.length ? label.value.slice(findAddressEnd(label.value)) : ''
}

function withoutRest(link: Link, rest: string): Link {
  const cut = (text: string) => text.slice(0, text.length - rest.length)
  return {
    ...link,
    url: cut(link.url),
    children: link.children.map((label) =>
      label.type === 'text' ? { ...label, value: cut(label.value) } : label,
    ),
  }
}
