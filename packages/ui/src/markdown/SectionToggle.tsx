/*
 * Puts a toggle button beside a heading that is passed in ready-made. The parent owns the state:
 * it sets isClosed, changes it in onToggle and hides the section itself. While open, the button
 * shows on hover or focus only; once closed it stays visible.
 */
import { ChevronRight } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { cn } from '../lib/cn'

export interface SectionToggleProps {
  isClosed?: boolean
  onToggle: () => void
  /**
   * Drawn whether closed or not, so only the heading belongs here.
   */
  children: ReactNode
}

/** A heading with the button that closes what stands below it, in the margin so that nothing moves. */
export function SectionToggle({ isClosed = false, onToggle, children }: SectionToggleProps) {
  const { t } = useTranslation()
  return (
    <div className="markdown-section group/section relative">
      <button
        type="button"
        aria-expanded={!isClosed}
        aria-label={t(isClosed ? 'markdown.openSection' : 'markdown.closeSection')}
        onClick={onToggle}
        className={cn(
          'absolute top-[0.15em] -left-5 rounded-sm text-faint-foreground group-hover/section:opacity-100 hover:text-foreground focus-visible:opacity-100',
          !isClosed && 'opacity-0',
        )}
      >
        <ChevronRight className={cn('size-4 transition-transform', !isClosed && 'rotate-90')} />
      </button>
      {children}
    </div>
  )
}
