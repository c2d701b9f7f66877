/*
 * Draws a heading's markdown with a toggle button beside it. It holds no state: a click hands the
 * id to the parent, which passes back isClosed and hides the blocks below by itself.
 */
import { ChevronRight } from 'lucide-react'
import { memo } from 'react'
import { useTranslation } from 'react-i18next'
import { cn } from '../lib/cn'
import { nameWith } from '../lib/name-with'
import { MarkdownBlock } from './MarkdownBlock'

export interface CollapsibleHeadingProps {
  id: string
  text: string
  isClosed?: boolean
  /**
   * Must stay the same function between renders, or memo no longer spares the heading a new
   * drawing.
   */
  onToggle: (id: string) => void
}

/**
 * For the button's label only: "## The `id` field" becomes "The id field". Underscores within a
 * word go as well.
 */
const withoutMarks = (heading: string) => heading.replace(/^\s*#+\s+|[*_`]/g, '').trim()

/** A heading with the button that closes what stands below it, in the margin so that nothing moves. */
export const CollapsibleHeading = memo(function CollapsibleHeading({
  id,
  text,
  isClosed = false,
  onToggle,
}: CollapsibleHeadingProps) {
  const { t } = useTranslation()
  return (
    <div className="markdown-section group/section relative">
      <button
        type="button"
        aria-expanded={!isClosed}
        aria-label={nameWith(
          t(isClosed ? 'markdown.openSection' : 'markdown.closeSection'),
          withoutMarks(text),
        )}
        onClick={() => onToggle(id)}
        className={cn(
          'absolute top-[0.15em] -left-5 rounded-sm text-faint-foreground group-hover/section:opacity-100 hover:text-foreground focus-visible:opacity-100',
          !isClosed && 'opacity-0',
        )}
      >
        <ChevronRight className={cn('size-4 transition-transform', !isClosed && 'rotate-90')} />
      </button>
      <MarkdownBlock text={text} />
    </div>
  )
})
