/*
 * Draws a controlled search field and, for a query that is long enough, a status line beneath it.
 * The header neither searches nor keeps the query: the host passes in the text and the state of
 * the search, and hears of edits through onQueryChange. StatusLine gets the same props and turns
 * them into one message.
 */
import { IconButton } from '@lumet/ui/controls/IconButton'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { Search, X } from 'lucide-react'
import type { ComponentProps, Ref } from 'react'
import { useTranslation } from 'react-i18next'
import { MAX_SEARCH_RESULTS } from '@/navigation/session-search'

export interface SessionSearchHeaderProps {
  query: string
  /**
   * Without it the field is read only, though it still shows the query.
   */
  onQueryChange?: (query: string) => void
  /**
   * Without it there is no close button.
   */
  onClose?: () => void
  /**
   * Spread last on the input, so these win over what the header sets itself, such as value,
   * onChange or className.
   */
  inputProps?: ComponentProps<'input'>
  inputRef?: Ref<HTMLInputElement>
  isSearching?: boolean
  /** Only the titles could be searched. */
  isUnavailable?: boolean
  resultCount?: number
  /**
   * The line then names MAX_SEARCH_RESULTS as the limit and leaves resultCount out.
   */
  hasMoreResults?: boolean
}

/** The search field over a list, and a line that says how the search stands. */
export function SessionSearchHeader(props: SessionSearchHeaderProps) {
  const { query, onQueryChange, onClose, inputProps, inputRef } = props
  const { t } = useTranslation()
  // The status line needs two characters after trimming: a single letter between blanks shows
  // none, while "ab" does.
  return (
    <div className="shrink-0 px-3 pb-2">
      <div className="flex h-8 items-center rounded-md bg-foreground/5 pl-2.5 outline-2 -outline-offset-1 outline-transparent transition-[outline-color] focus-within:outline-ring">
        <Search className="size-3.5 shrink-0 text-muted-foreground" />
        <input
          ref={inputRef}
          role="searchbox"
          value={query}
          readOnly={!onQueryChange}
          onChange={(event) => onQueryChange?.(event.target.value)}
          aria-label={t('session.searchSessionsPlaceholder')}
          placeholder={t('session.searchSessionsPlaceholder')}
          className="h-full min-w-0 flex-1 bg-transparent px-2 text-sm outline-none"
          {...inputProps}
        />
        {onClose && (
          <IconButton icon={X} label={t('session.closeSearch')} className="mr-0.5" onClick={onClose} />
        )}
      </div>
      {query.trim().length > 1 && <StatusLine {...props} />}
    </div>
  )
}

function StatusLine(props: SessionSearchHeaderProps) {
  // A running search hides any earlier outcome. After it, hasMoreResults goes before the count, a
  // missing count reads as 0, and isUnavailable adds its note to either text.
  const { isSearching, isUnavailable, resultCount = 0, hasMoreResults } = props
  const { t } = useTranslation()
  return (
    <div
      role="status"
      className="flex min-h-6 items-center gap-1.5 px-1 pt-1.5 text-xs text-muted-foreground"
    >
      {isSearching ? (
        <>
          <Spinner /> {t('common.loading')}
        </>
      ) : (
        <>
          {hasMoreResults
            ? t('session.moreResults', { limit: MAX_SEARCH_RESULTS })
            : t('session.results', { count: resultCount })}
          {isUnavailable && <span className="text-destructive-text">· {t('session.searchUnavailable')}</span>}
        </>
      )}
    </div>
  )
}
