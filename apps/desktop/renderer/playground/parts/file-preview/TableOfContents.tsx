/*
 * Lists the headings that `readOutline` finds in the content as buttons and marks the last one at
 * or above the cursor. It keeps no state: the mark follows from `cursorLine`, and a click only
 * reports the heading's line to the caller.
 */
import { cn } from '@lumet/ui/lib/cn'
import { useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { readOutline } from './markdown-outline'

const INSET = 12
const INDENT = 12

export interface TableOfContentsProps {
  content: string
  /** Where the editor's cursor stands, counted from 1. */
  cursorLine: number
  onHeadingClick: (line: number) => void
  className?: string
}

/** The headings of a document beside its editor. */
export function TableOfContents({ content, cursorLine, onHeadingClick, className }: TableOfContentsProps) {
  const { t } = useTranslation()
  // Cursor moves alone don't parse the text again.
  const headings = useMemo(() => readOutline(content), [content])
  const active = headings.findLast(({ line }) => line <= cursorLine)
  // The highest heading present gets no indent: levels 2 and 3 are padded by 12 and 24 pixels.
  // Without headings this is Infinity, but the return below comes before its use.
  const base = Math.min(...headings.map(({ level }) => level))
  if (headings.length === 0) {
    return (
      <p className={cn('p-4 text-center text-xs text-muted-foreground', className)}>
        {t('tableOfContents.noHeadings')}
      </p>
    )
  }
  return (
    <nav className={cn('overflow-y-auto', className)}>
      {headings.map((heading) => (
        <button
          key={heading.line}
          type="button"
          aria-current={heading === active || undefined}
          onClick={() => onHeadingClick(heading.line)}
          style={{ paddingLeft: INSET + (heading.level - base) * INDENT }}
          className={cn(
            'block w-full rounded-md py-1 pr-3 text-left text-xs hover:bg-foreground/5',
            heading === active ? 'bg-foreground/5 font-medium' : 'text-muted-foreground',
          )}
        >
          <span className="line-clamp-2">{heading.text}</span>
        </button>
      ))}
    </nav>
  )
}
