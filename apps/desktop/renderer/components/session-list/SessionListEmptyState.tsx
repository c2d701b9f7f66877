/*
 * Explains why the list is empty and offers the fitting way out. The checks run from the most
 * temporary reason to the most final: sessions still awaited, view filters that hide them,
 * everything archived, and at last nothing there. Each returns at once, so their order decides
 * which reason is named when several hold. The button for a new session passes the current filter
 * on, so that the session starts with that status or label.
 */
import { Button } from '@lumet/ui/controls/Button'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { useAtom, useAtomValue } from 'jotai'
import { Archive, Inbox } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { viewFiltersAtom } from '@/navigation/session-list'
import { ownListAwaitedAtom } from '@/atoms/window-state'
import { EntityListEmptyScreen } from '@/components/entity-list/EntityListEmptyScreen'
import { dispatchFocusInputEvent } from '@/lib/focus/focus-input-events'
import { navigate, routes } from '@/navigation/navigate'
import type { SessionFilter } from '@/navigation/navigation-types'

interface SessionListEmptyStateProps {
  filter: SessionFilter
  /** The workspace has sessions, but in its archive. */
  hasArchived: boolean
}

/** For a place without sessions, which may still be on their way. */
export function SessionListEmptyState({ filter, hasArchived }: SessionListEmptyStateProps) {
  const { t } = useTranslation()
  // Comes first because an empty list means nothing until the sessions have arrived; any later
  // message could be wrong a moment afterwards.
  const isAwaited = useAtomValue(ownListAwaitedAtom)
  const [viewFilters, change] = useAtom(viewFiltersAtom)
  if (isAwaited) {
    return (
      <div role="status" className="m-auto flex items-center gap-2 pb-16 text-sm text-muted-foreground">
        <Spinner /> {t('common.loading')}
      </div>
    )
  }
  // The same test that colours the filter button in the header. Clearing replaces both records, so
  // one press removes statuses and labels together.
  if (Object.keys({ ...viewFilters.statuses, ...viewFilters.labels }).length > 0) {
    return (
      <EntityListEmptyScreen icon={<Inbox />} title={t('session.noMatchingSessions')}>
        <Button size="sm" variant="secondary" onClick={() => change(() => ({ statuses: {}, labels: {} }))}>
          {t('filter.clearAll')}
        </Button>
      </EntityListEmptyScreen>
    )
  }
  const isWhole = filter.kind === 'allSessions'
  // Asked only for the list of all sessions; in a narrower view, archived sessions elsewhere would
  // not explain why it is empty.
  if (isWhole && hasArchived) {
    return (
      <EntityListEmptyScreen icon={<Archive />} title={t('session.allArchived')}>
        <Button size="sm" variant="secondary" onClick={() => navigate(routes.view.archived())}>
          {t('session.showArchive')}
        </Button>
      </EntityListEmptyScreen>
    )
  }
  // Other kinds of filter get no button, since getStartParams has nothing to pass on for them and
  // the new session might not appear in the view.
  const isStart = isWhole || filter.kind === 'state' || filter.kind === 'label'
  return (
    <EntityListEmptyScreen
      icon={<Inbox />}
      title={t(isWhole ? 'session.noSessionsYet' : 'session.noMatchingSessions')}
      description={isWhole ? t('session.noSessionsYetDesc') : undefined}
    >
      {isStart && (
        <Button size="sm" onClick={() => startSession(filter)}>
          {t('session.newSession')}
        </Button>
      )}
    </EntityListEmptyScreen>
  )
}

function startSession(filter: SessionFilter): void {
  navigate(routes.action.newSession(getStartParams(filter)))
  // It may be shown already: then only the caret says that something was done.
  requestAnimationFrame(() => dispatchFocusInputEvent())
}

/** A session that is begun here belongs here. */
function getStartParams(filter: SessionFilter) {
  // A state filter gives its id as the status, and a label filter gives its id as the label. The
  // id '__all__' names no single label, so it gives undefined, as does the list of all sessions,
  // and the session starts without either.
  if (filter.kind === 'state') return { status: filter.stateId }
  return filter.kind === 'label' && filter.labelId !== '__all__' ? { label: filter.labelId } : undefined
}
