/*
 * Draws the row below a table with the total, the current page and two buttons that ask the caller
 * for the page before or after. It keeps no page of its own, so nothing moves until a new `page`
 * is passed in.
 */
import { Button } from '@lumet/ui/controls/Button'
import { useTranslation } from 'react-i18next'

interface PagingBarProps {
  total: number
  /** Counted from 1. */
  page: number
  /**
   * Must not be below `page`: the next button is disabled only where the two are equal.
   */
  pageCount: number
  onPageChange: (page: number) => void
}

export function PagingBar({ total, page, pageCount, onPageChange }: PagingBarProps) {
  const { t } = useTranslation()
  return (
    <div className="flex items-center justify-between gap-4 border-t px-3 py-2 text-xs text-muted-foreground tabular-nums">
      {t('table.total', { count: total })}
      <div className="flex items-center gap-3">
        <Button
          type="button"
          variant="outline"
          size="sm"
          disabled={page === 1}
          onClick={() => onPageChange(page - 1)}
        >
          {t('table.previousPage')}
        </Button>
        {t('table.pageOf', { page, pageCount })}
        <Button
          type="button"
          variant="outline"
          size="sm"
          disabled={page === pageCount}
          onClick={() => onPageChange(page + 1)}
        >
          {t('table.nextPage')}
        </Button>
      </div>
    </div>
  )
}
