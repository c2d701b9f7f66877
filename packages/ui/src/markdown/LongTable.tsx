import { memo } from 'react'
import type { Components } from 'react-markdown'
import { MARKDOWN_ELEMENTS } from './markdown-elements'
import { MarkdownTable } from './MarkdownTable'
import { ParsedMarkdown } from './ParsedMarkdown'

const FIRST_PART: Components = { ...MARKDOWN_ELEMENTS, table: ({ children }) => children }
const NEXT_PART: Components = { ...FIRST_PART, thead: () => null }

/** One table of several parts: while it is written, only its last part is parsed and drawn again. */
export function LongTable({ parts }: { parts: string[] }) {
  return (
    <MarkdownTable>
      {parts.map((part, i) => (
        <TablePart key={i} text={part} isFirst={i === 0} />
      ))}
    </MarkdownTable>
  )
}

const TablePart = memo(function TablePart({ text, isFirst }: { text: string; isFirst: boolean }) {
  return <ParsedMarkdown text={text} elements={isFirst ? FIRST_PART : NEXT_PART} />
})
