import type { ComponentProps } from 'react'
import { copyTableCells } from './copy-table-cells'

export function MarkdownTable(props: ComponentProps<'table'>) {
  return (
    <div className="markdown-table" onCopy={copyTableCells}>
      <table {...props} />
    </div>
  )
}
