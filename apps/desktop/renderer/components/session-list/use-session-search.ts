import { useAtomValue } from 'jotai'
import { useDeferredValue, useMemo } from 'react'
import {
  chatGroupingModeAtom,
  sessionFilterAtom,
  sessionSearchAtom,
  viewFiltersAtom,
} from '@/navigation/session-list'
import { labelsAtom, sessionStatusesAtom } from '@/atoms/page-cells'
import { sessionMetaMapAtom } from '@/atoms/sessions'
import { windowWorkspaceAtom } from '@/atoms/window-state'
import { useViews } from '@/hooks/use-views'
import { createSessionFilter } from '@/navigation/session-filter'
import { orderSessions } from '@/navigation/session-groups'
import { rankSearchResults } from '@/navigation/session-search'
import { useContentSearch } from './use-content-search'

/** Shorter texts stand almost everywhere. */
const MIN_QUERY_LENGTH = 2

export type UseSessionSearchResult = ReturnType<typeof useSessionSearch>

/** The sessions of the window's list in their order, or what was found among all of the workspace. */
export function useSessionSearch() {
  const workspace = useAtomValue(windowWorkspaceAtom)
  const metas = useAtomValue(sessionMetaMapAtom)
  const filter = useAtomValue(sessionFilterAtom)
  const { statuses, labels: labelFilter } = useAtomValue(viewFiltersAtom)
  const groupingMode = useAtomValue(chatGroupingModeAtom)
  const search = useAtomValue(sessionSearchAtom)
  const labels = useAtomValue(labelsAtom)
  const sessionStatuses = useAtomValue(sessionStatusesAtom)
  const { evaluateSession } = useViews(workspace?.id ?? null)

  const sessions = useMemo(() => {
    const ids = [workspace?.id, workspace?.remoteServer?.remoteWorkspaceId]
    const own = [...metas.values()].filter(({ workspaceId }) => ids.includes(workspaceId))
    return orderSessions(
      own,
      groupingMode,
      sessionStatuses.map(({ id }) => id),
    )
  }, [metas, workspace, groupingMode, sessionStatuses])

  const isListed = useMemo(
    () =>
      createSessionFilter({
        filter: filter ?? { kind: 'allSessions' },
        statusFilter: statuses,
        labelFilter,
        labels,
        evaluateViews: evaluateSession,
      }),
    [filter, statuses, labelFilter, labels, evaluateSession],
  )

  // Typing never waits for the list.
  const typed = useDeferredValue(search.query).trim()
  const query = search.isActive && typed.length >= MIN_QUERY_LENGTH ? typed : null
  // The first answer gives a session its last id; results under the one before would be lost. What a turn has said is
  // there to be found when it ends.
  const searched = useMemo(
    () =>
      query === null
        ? ''
        : sessions
            .map(({ id, isProcessing }) => (isProcessing ? `${id}…` : id))
            .sort()
            .join(),
    [sessions, query],
  )
  const content = useContentSearch(workspace?.id ?? null, query, searched)
  const found = useMemo(
    () => (query === null ? null : rankSearchResults(sessions, query, content.results, isListed)),
    [sessions, query, content.results, isListed],
  )
  const listed = useMemo(() => sessions.filter(isListed), [sessions, isListed])
  return {
    listed,
    hasArchived: sessions.some(({ isArchived }) => isArchived),
    found,
    query,
    content,
    groupingMode,
    filter: filter ?? { kind: 'allSessions' as const },
  }
}
