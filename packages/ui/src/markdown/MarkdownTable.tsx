/*
 * Draws a table in a wrapper that handles copying and double clicks for all its cells.
 */
import type { ComponentProps } from 'react'
import { markFigure } from '../tables/mark-figure'
import { copyTableCells } from './copy-table-cells'

export function MarkdownTable(props: ComponentProps<'table'>) {
  return (
    <div className="markdown-table" onCopy={copyTableCells} onDoubleClick={markFigure}>
      <table {...props} />
    </div>
  )
}
