/*
 * Renders a searched session list and a single session row from sample sessions built at module
 * load. The list preview filters the samples by name, picks the selected one by its index among
 * the results, and hands both to the list, which draws its items through the shared row wrapper.
 * The single-row preview skips the filter and instead overwrites the status fields of one session.
 * Both sit inside the same providers, whose callbacks do nothing, so the previews change no sample
 * data through them.
 */
import { Button } from '@lumet/ui/controls/Button'
import { useMemo, type ReactNode } from 'react'
import type { SessionMeta } from '@/atoms/session-meta'
import { EntityList } from '@/components/entity-list/EntityList'
import { SessionItem } from '@/components/session-list/SessionItem'
import {
  SessionListContext,
  type SessionListContextValue,
} from '@/components/session-list/session-list-context'
import { SessionSearchHeader } from '@/components/session-list/SessionSearchHeader'
import { PlaygroundAppShellProvider } from '../../PlaygroundAppShellProvider'
import { SAMPLE_STATUSES } from '../sample-statuses'

const MINUTE = 60_000
/**
 * Read once when the module loads, so ages are relative to that moment and renders don't shift
 * them. A session made with 5 minutes gets a last message 5 * 60,000 = 300,000 ms before it.
 */
const now = Date.now()
/**
 * The extra fields are spread last, so they override the defaults, including the flag that is
 * otherwise set on each sample.
 */
const session = (
  id: string,
  name: string,
  minutes: number,
  sessionStatus: string,
  more: Partial<SessionMeta> = {},
): SessionMeta => ({
  id,
  name,
  workspaceId: 'workspace-1',
  workspaceRootPath: '/mock',
  lastMessageAt: now - minutes * MINUTE,
  sessionStatus,
  isFlagged: true,
  ...more,
})

/**
 * Ordered from newest to oldest (5, 30, 60 and 120 minutes). Filtering keeps this order and
 * nothing here sorts, so a new sample belongs at its place by age.
 */
const SESSIONS = [
  session('session-1', 'Fix authentication bug in login flow', 5, 'in-progress', { hasUnread: true }),
  session('session-2', 'Implement search functionality', 30, 'todo', {
    labels: ['feature', 'priority::high'],
  }),
  session('session-3', 'Review pull request #42', 60, 'done', { isProcessing: true }),
  session('session-4', 'Debug API response handling', 120, 'todo'),
]
/**
 * The assertion holds as long as the array above has an entry; emptying it would leave the
 * single-row preview without its default session.
 */
export const FIRST_SESSION = SESSIONS[0]!

const noop = () => {}
const context: SessionListContextValue = {
  workspaceId: null,
  statuses: SAMPLE_STATUSES,
  onRename: noop,
  onSessionStatusChange: noop,
  onArchive: noop,
  onUnarchive: noop,
}
/**
 * One object for all rows, so its identity stays the same from render to render.
 */
const handlers = { onKeyDown: noop, onFocus: noop, onMouseDown: noop }

const Rows = ({ children }: { children: ReactNode }) => (
  <PlaygroundAppShellProvider>
    <SessionListContext value={context}>{children}</SessionListContext>
  </PlaygroundAppShellProvider>
)

interface RowProps {
  session: SessionMeta
  isSelected: boolean
  isFirstInGroup?: boolean
  searchQuery: string
  matchCount: number
}

/**
 * A row is taken as the first of its group unless told otherwise, which suits the preview that
 * shows just one; the list passes the real value.
 */
const Row = ({ isFirstInGroup = true, ...props }: RowProps) => (
  <SessionItem
    {...props}
    isFirstInGroup={isFirstInGroup}
    rowId={props.session.id}
    isTabStop
    isInMultiSelect={false}
    handlers={handlers}
    showPreview={false}
    hasPendingPrompt={false}
  />
)

export interface SessionListSearchPreviewProps {
  searchQuery?: string
  showSearchInput?: boolean
  isSearching?: boolean
  /** In what the search has found. */
  selectedIndex?: number
  chatMatchCount?: number
  showNoResults?: boolean
  /** Otherwise as many as are shown. */
  resultCount?: number
}

/**
 * Kept outside the component so that the list gets the same function on each render.
 */
const getId = ({ id }: SessionMeta) => id

/** A list as a search leaves it. */
export function SessionListSearchPreview(props: SessionListSearchPreviewProps) {
  const { searchQuery = '', showSearchInput = true, showNoResults = false, selectedIndex = 0 } = props
  const found = useMemo(() => {
    // Both sides are lowercased, so 'API' finds only 'Debug API response handling'. An empty query
    // is contained in each name and keeps all four sessions.
    const wanted = searchQuery.toLowerCase()
    // The no-results switch wins over the query. A session without a name counts as an empty one,
    // so it doesn't throw and matches only an empty query.
    return showNoResults ? [] : SESSIONS.filter(({ name = '' }) => name.toLowerCase().includes(wanted))
  }, [searchQuery, showNoResults])
  // Counts within the results, not within all samples. With one result and index 1 this is
  // undefined, which equals no session, so no row is selected.
  const selected = found[selectedIndex]
  // Rows are compared with the selection by identity, which works because filtering keeps the same
  // objects. Only the selected row gets the chat match count, the others get 0. A given result
  // count replaces the real one, even when it is 0.
  return (
    <Rows>
      <div className="flex h-[480px] w-80 flex-col overflow-hidden rounded-lg border bg-navigator pt-2">
        <EntityList
          label="Sessions"
          getId={getId}
          groups={showNoResults ? [] : [{ key: 'today', label: 'Today', items: found }]}
          header={
            showSearchInput && (
              <SessionSearchHeader
                query={searchQuery}
                isSearching={props.isSearching}
                resultCount={props.resultCount ?? found.length}
              />
            )
          }
          emptyState={
            <div className="flex flex-1 flex-col items-center justify-center gap-1 text-center text-sm">
              <p className="font-medium">No conversations found</p>
              <p className="text-xs text-muted-foreground">Searched titles and message content</p>
              <Button size="sm" variant="secondary" className="mt-2">
                Clear search
              </Button>
            </div>
          }
          renderItem={(session, isFirstInGroup) => (
            <Row
              key={session.id}
              session={session}
              isSelected={session === selected}
              isFirstInGroup={isFirstInGroup}
              searchQuery={searchQuery}
              matchCount={session === selected ? (props.chatMatchCount ?? 0) : 0}
            />
          )}
        />
      </div>
    </Rows>
  )
}

export interface SessionItemPreviewProps {
  item?: SessionMeta
  isSelected?: boolean
  searchQuery?: string
  chatMatchCount?: number
  /**
   * A single value, so loading, plan and new can't be shown together.
   */
  state?: 'none' | 'loading' | 'plan' | 'new'
  flagged?: boolean
}

/** One row, which shows only what is asked for. */
export function SessionItemPreview(props: SessionItemPreviewProps) {
  const { item = FIRST_SESSION, state = 'none', flagged = false } = props
  // The item is spread first and the four fields after it, so its own values for them never show.
  // The default session is unread and flagged, yet appears so only with state 'new' and flagged
  // set.
  const session = useMemo(
    (): SessionMeta => ({
      ...item,
      isProcessing: state === 'loading',
      hasUnread: state === 'new',
      lastMessageRole: state === 'plan' ? 'plan' : undefined,
      isFlagged: flagged,
    }),
    [item, state, flagged],
  )
  // The row stands here without the list component, so the wrapper supplies the listbox role and
  // its label.
  return (
    <Rows>
      <div role="listbox" aria-label="One session" className="w-80 rounded-lg border bg-navigator">
        <Row
          session={session}
          isSelected={props.isSelected ?? false}
          searchQuery={props.searchQuery ?? ''}
          matchCount={props.chatMatchCount ?? 0}
        />
      </div>
    </Rows>
  )
}
