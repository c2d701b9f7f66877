/*
 * Hands the block's text to the shared table, without sheet mode.
 */
import { TableBlock } from './TableBlock'

export function MarkdownDatatableBlock({ code }: { code: string }) {
  return <TableBlock code={code} />
}
