/*
 * Draws the same table as TableBlock, with sheet mode on.
 */
import { TableBlock } from './TableBlock'

export function MarkdownSpreadsheetBlock({ code }: { code: string }) {
  return <TableBlock code={code} isSheet />
}
