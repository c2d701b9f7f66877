/*
 * Tells react-markdown what to draw for each of these elements. Where the form depends on the
 * content, as with long cells and code blocks, it is judged by the parsed node, since the children
 * handed over are already drawn. Inline code and fences both come as `code`, and only the `pre`
 * around a fence tells them apart.
 */
import type { ComponentProps } from 'react'
import type { Components, ExtraProps } from 'react-markdown'
import { FencedCode } from './FencedCode'
import { InlineCode } from './InlineCode'
import { MarkdownImage } from './MarkdownImage'
import { MarkdownLink } from './MarkdownLink'
import { MarkdownTable } from './MarkdownTable'
import { ListItem, NoteNumber } from './note-numbers'

export const MARKDOWN_ELEMENTS: Components = {
  a: ({ node, href, children }) => (
    <MarkdownLink href={href}>
      {node?.properties.dataFootnoteRef ? <NoteNumber place={href}>{children}</NoteNumber> : children}
    </MarkdownLink>
  ),
  code: ({ children }) => <InlineCode>{children}</InlineCode>,
  // Copied as `del`, it would lose its line in some word processors, and an old price read as a new one.
  del: 's',
  pre: Preformatted,
  // react-markdown passes the parsed node among the props; it is taken out before the others are
  // handed on.
  table: ({ node: _, ...props }) => <MarkdownTable {...props} />,
  td: ({ node, ...props }) => (
    <td {...props} className={node && isLong(textOf(node)) ? 'markdown-long-cell' : undefined} />
  ),
  li: ({ node: _, ...props }) => <ListItem {...props} />,
  img: ({ src, alt }) => <MarkdownImage src={String(src ?? '')} alt={alt ?? ''} />,
}

type Element = NonNullable<ExtraProps['node']>

/**
 * Goes into nested elements, so that bold or linked words count towards a cell's length.
 */
const textOf = ({ children }: Element): string =>
  children
    .map((child) => (child.type === 'text' ? child.value : child.type === 'element' ? textOf(child) : ''))
    .join('')

/** Of as many letters as fit into a narrow column, of which Chinese ones take two places. */
const isLong = (text: string) => text.length > 10 && text.replace(/\p{Script=Han}/gu, '  ').length > 20

/**
 * Reads the fence from the node, because its drawn child would already be an InlineCode.
 */
function Preformatted({ node }: ComponentProps<'pre'> & ExtraProps) {
  const code = node?.children[0]
  if (code?.type !== 'element') return null
  const text = code.children.map((child) => (child.type === 'text' ? child.value : '')).join('')
  // A fence marked TS has the class language-TS and ends up as ts; one without a language gives an
  // empty text.
  const names = code.properties.className
  const language = Array.isArray(names) ? String(names[0]).replace(/^language-/, '') : ''
  const isLast = Boolean(code.properties.isLast)
  // The parser ends the code with a line break of its own, so just one is taken off and empty
  // lines before it stay.
  return <FencedCode code={text.replace(/\n$/, '')} language={language.toLowerCase()} isLast={isLast} />
}
