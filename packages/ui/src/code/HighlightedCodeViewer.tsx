import { cn } from '../lib/cn'
import { HighlightedCode, type HighlightedCodeProps } from './HighlightedCode'

/** A file to read, with line numbers. It fills and scrolls in its parent. */
export function HighlightedCodeViewer({ firstLine = 1, className, ...props }: HighlightedCodeProps) {
  return (
    <pre tabIndex={0} className={cn('m-0 size-full overflow-auto py-3 pr-4 outline-none', className)}>
      <HighlightedCode firstLine={firstLine} {...props} />
    </pre>
  )
}
