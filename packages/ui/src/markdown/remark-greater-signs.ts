import type { Root, RootContent } from 'mdast'

const FIGURE = /^>\s*=?\s*\**\p{Sc}?\d/u

/** A quotation of several lines has the sign before each of them. */
const NEXT_SIGN = /\n\s*>/

/** An entry such as "- > 100: 3 orders" quotes nobody: taken for a quotation, it would tell of 100. */
export function remarkGreaterSigns() {
  return (tree: Root, file: unknown) => keepSigns(tree, String(file))
}

function keepSigns(parent: Root | RootContent, source: string): void {
  if (!('children' in parent)) return
  const [quote] = parent.children
  if (parent.type === 'listItem' && quote?.type === 'blockquote') {
    const [text, ...others] = quote.children
    const [start, textStart] = [quote, text].map((node) => node?.position?.start.offset)
    const written = source.slice(start, quote.position?.end.offset)
    if (text?.type === 'paragraph' && FIGURE.test(written) && !NEXT_SIGN.test(written)) {
      const sign = { type: 'text' as const, value: source.slice(start, textStart) }
      parent.children = [
        { ...text, children: [sign, ...text.children] },
        ...others,
        ...parent.children.slice(1),
      ]
    }
  }
  for (const child of parent.children) keepSigns(child, source)
}
