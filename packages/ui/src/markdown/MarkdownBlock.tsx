/*
 * Draws one block of markdown: a text that splitTable can divide goes to LongTable in parts, any
 * other is parsed whole. The boundary stands around both, so a failure replaces this block alone
 * with its source.
 */
import { memo } from 'react'
import { BlockErrorBoundary } from './blocks/BlockFallback'
import { LongTable } from './LongTable'
import { MARKDOWN_ELEMENTS } from './markdown-elements'
import { ParsedMarkdown } from './ParsedMarkdown'
import { splitTable } from './table-parts'

/** Drawn again only when its own text changes. */
export const MarkdownBlock = memo(function MarkdownBlock({ text }: { text: string }) {
  const tableParts = splitTable(text)
  return (
    <BlockErrorBoundary code={text} language="markdown">
      {tableParts ? (
        <LongTable parts={tableParts} />
      ) : (
        <ParsedMarkdown text={text} elements={MARKDOWN_ELEMENTS} />
      )}
    </BlockErrorBoundary>
  )
})
