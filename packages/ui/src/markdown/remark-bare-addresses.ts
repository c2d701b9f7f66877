import { findAddressEnd } from '@lumet/core/bare-address'
import type { Link, Root, RootContent, Text } from 'mdast'
import type { Plugin } from 'unified'

type Parent = { children: RootContent[] }

/** An address that nobody marked as a link ends at the first full-width punctuation; what follows is Markdown again. */
export const remarkBareAddresses: Plugin<[], Root> = function () {
  const parse = (text: string) => this.parse(text) as Root
  return (tree, file) => endAddresses(tree, String(file), parse)
}

function endAddresses(parent: Parent, source: string, parse: (text: string) => Root): void {
  for (const [place, node] of parent.children.entries()) {
    if (node.type === 'link') takeLastUnderscores(node, parent.children[place + 1])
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

/** The label of a link that nobody marked as such; one that is marked takes more room than its label. */
function findBareLabel({ children: [label], position }: Link): Text | undefined {
  if (label?.type !== 'text' || !position) return undefined
  const length = Number(position.end.offset) - Number(position.start.offset)
  return length === label.value.length ? label : undefined
}

/** Keys in addresses may end so, and the parser leaves that out. Where it ends words in italics, it is no text. */
function takeLastUnderscores(link: Link, next: RootContent | undefined): void {
  const label = findBareLabel(link)
  const [marks] = (label && next?.type === 'text' && /^_+/.exec(next.value)) || []
  if (!marks) return
  const text = next as Text
  link.url += marks
  label!.value += marks
  text.value = text.value.slice(marks.length)
  link.position!.end.offset! += marks.length
}

/** What a bare address has taken in. */
function findRest(link: Link): string {
  const address = findBareLabel(link)?.value ?? ''
  return address.slice(findAddressEnd(address))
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
