/*
 * Shows the workspace's sessions in groups, or the results of a search in their place, and ties
 * them to keyboard, mouse and multi-selection. useSessionSearch supplies sessions and results,
 * useGroups shapes them into groups, and their items, flattened in order, drive
 * useEntityListInteractions, so moving through the list follows what is drawn. useRowActions says
 * what those interactions do, and useRowContext gives rows their shared callbacks without breaking
 * their memoization. Showing a session and moving the focus into its chat are separate steps,
 * since keys that walk the list must leave the focus there.
 */
import { Button } from '@lumet/ui/controls/Button'
import { useStableCallbacks } from '@lumet/ui/lib/use-stable-callbacks'
import { useAtomValue } from 'jotai'
import { SearchX } from 'lucide-react'
import { useMemo, useState, type KeyboardEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { sessionStatusesAtom } from '@/atoms/page-cells'
import { pendingCredentialsAtom, pendingPermissionsAtom, windowWorkspaceIdAtom } from '@/atoms/window-state'
import { sessionSelection } from '@/atoms/entity-selection'
import { chatMatchInfoAtom } from '@/navigation/session-list'
import type { SessionMeta } from '@/atoms/session-meta'
import { EntityList, type EntityListGroup } from '@/components/entity-list/EntityList'
import { EntityListEmptyScreen } from '@/components/entity-list/EntityListEmptyScreen'
import { useEntityListInteractions } from '@/components/entity-list/use-entity-list-interactions'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { useDay } from '@/hooks/use-minute'
import { useStoredSet } from '@/hooks/use-stored-set'
import { KEYS } from '@/lib/storage/local-storage'
import { useShellSessionActions } from '@/hooks/use-shell-session-actions'
import { dispatchFocusInputEvent } from '@/lib/focus/focus-input-events'
import { isTouchDevice } from '@/lib/platform'
import { rendererPerf } from '@/lib/logging/renderer-perf'
import { buildCollapsedGroupsScopeSuffix, groupSessions } from '@/navigation/session-groups'
import { getSessionTitle } from '@/lib/sessions/session-title'
import { createGroupLabels } from './group-labels'
import { RenameSessionDialog } from './RenameSessionDialog'
import { SessionItem } from './SessionItem'
import { SessionListContext } from './session-list-context'
import { SessionListEmptyState } from './SessionListEmptyState'
import { SessionSearchHeader } from './SessionSearchHeader'
import { useSessionSearch, type UseSessionSearchResult } from './use-session-search'
import { useSessionBatch } from './use-session-batch'
import { useSessionSearchField } from './use-session-search-field'
import { useShownSelection } from './use-shown-selection'
import { showSessionBeside, useShowSession } from './use-show-session'

/**
 * Stands outside the component to remain the same function on every render.
 */
const getId = ({ id }: SessionMeta) => id

/** The sessions of the window's workspace: the list beside its chats. */
export function SessionList() {
  const { t } = useTranslation()
  const { isCompactMode = false } = useAppShellContext()
  const pendingPermissions = useAtomValue(pendingPermissionsAtom)
  const pendingCredentials = useAtomValue(pendingCredentialsAtom)
  const sessions = useSessionSearch()
  const { found, query, content, filter } = sessions
  const { groups, ...folding } = useGroups(sessions)
  // Holds the record as it was when renaming began; null means that no dialog is open.
  const [renaming, setRenaming] = useState<SessionMeta | null>(null)
  const chatMatches = useAtomValue(chatMatchInfoAtom)

  // Flattened from the groups, not taken from the sessions, so that the order matches the screen.
  // While searching, its length is also the number of results in the header.
  const items = useMemo(() => groups.flatMap(({ items }) => items), [groups])
  const { search, setQuery, close, inputRef } = useSessionSearchField()
  const list = useEntityListInteractions({
    items,
    getId,
    multiSelect: true,
    selection: sessionSelection,
    ...useRowActions(setRenaming),
  })
  useShownSelection(items, list.selectAll)

  // The open chat may count its own matches while it highlights them, and that number wins over
  // the content search. If the content search found 3 and the chat marks 5, the row shows 5. A
  // session in neither source gets 0, as does every session when the query is null.
  const getMatchCount = ({ id }: SessionMeta) => {
    if (query === null) return 0
    const isSearched = chatMatches?.sessionId === id && chatMatches.isHighlighting
    return isSearched ? chatMatches.count : (content.results.get(id)?.matchCount ?? 0)
  }

  return (
    <SessionListContext value={useRowContext(setRenaming)}>
      <EntityList
        groups={groups}
        label={t('sidebar.allSessions')}
        getId={getId}
        activeId={list.activeId}
        {...folding}
        header={
          search.isActive && (
            <SessionSearchHeader
              inputRef={inputRef}
              inputProps={{
                autoFocus: true,
                ...list.searchInputProps,
                // This replaces the handler that the spread above brings in, so it has to pass the
                // event on, or the list's own keys would stop working in the field. Escape closes
                // the search only when the field is empty.
                onKeyDown(event) {
                  if (event.key === 'Escape' && !search.query) close()
                  list.searchInputProps.onKeyDown(event)
                },
              }}
              query={search.query}
              onQueryChange={setQuery}
              onClose={() => {
                // The button that was pressed goes away with the header, so the focus is put back
                // on a row instead of being lost.
                close()
                list.focusActiveItem()
              }}
              isSearching={content.isSearching || !found}
              isUnavailable={content.isUnavailable}
              resultCount={items.length}
              hasMoreResults={found?.hasMore}
            />
          )
        }
        emptyState={
          found ? (
            !content.isSearching && (
              <EntityListEmptyScreen
                icon={<SearchX />}
                title={t('session.noSessionsFound')}
                description={t('session.noSessionsFoundDesc')}
              >
                <Button size="sm" variant="secondary" onClick={() => setQuery('')}>
                  {t('session.clearSearch')}
                </Button>
              </EntityListEmptyScreen>
            )
          ) : (
            <SessionListEmptyState filter={filter} hasArchived={sessions.hasArchived} />
          )
        }
        renderItem={(session, isFirstInGroup) => (
          <SessionItem
            key={session.id}
            session={session}
            {...list.getRowProps(session)}
            isFirstInGroup={isFirstInGroup}
            showPreview={isCompactMode}
            searchQuery={query ?? ''}
            matchCount={getMatchCount(session)}
            hasPendingPrompt={pendingPermissions.has(session.id) || pendingCredentials.has(session.id)}
          />
        )}
      />
      {renaming && <RenameSessionDialog session={renaming} onClose={() => setRenaming(null)} />}
    </SessionListContext>
  )
}

/** The groups of the list, or the results of a search. */
function useGroups({ listed, found, groupingMode, filter }: UseSessionSearchResult) {
  // Fold handlers are returned only for grouped views, and the caller spreads whatever is left
  // beside the groups into EntityList.
  const { t, i18n } = useTranslation()
  const activeWorkspaceId = useAtomValue(windowWorkspaceIdAtom)
  const sessionStatuses = useAtomValue(sessionStatusesAtom)
  const day = useDay()
  // The suffix is made from workspace, filter and grouping, which keeps the folds of one view
  // apart from those of another.
  const [collapsed, collapse] = useStoredSet(
    KEYS.collapsedSessionGroups,
    buildCollapsedGroupsScopeSuffix(activeWorkspaceId, filter, groupingMode),
  )
  const groups = useMemo((): EntityListGroup<SessionMeta>[] => {
    if (found) {
      const matching = { key: 'matching', items: found.matching }
      // Without results elsewhere the matches stand alone and need no heading, even when there are
      // none of them.
      if (found.others.length === 0) return [matching]
      const others = { key: 'others', items: found.others, label: t('session.otherResults') }
      // With 0 matches in the filter and 4 elsewhere, the first group stays, empty but with a
      // heading that says so, and the 4 follow under theirs.
      const nothing = { ...matching, label: t('session.noResultsInFilter') }
      return [found.matching.length > 0 ? matching : nothing, others]
    }
    const getLabel = createGroupLabels(groupingMode, sessionStatuses)
    return groupSessions(listed, groupingMode, collapsed).map(({ key, sessions, collapsedCount }) => ({
      key,
      label: getLabel(key),
      items: sessions,
      collapsedCount,
    }))
    // eslint-disable-next-line react-hooks/exhaustive-deps -- the labels are in the current language, and name the day
  }, [found, listed, collapsed, groupingMode, sessionStatuses, day, t, i18n.resolvedLanguage])
  // Search results and a single group can't be folded.
  if (found || groups.length < 2) return { groups }
  return {
    groups,
    onToggleCollapse(key: string) {
      const next = new Set(collapsed)
      // Set.delete returns true when the key was there, so one call both opens a folded group and
      // tells whether to fold it instead. The copy leaves the set in state untouched, as React
      // needs a new object to notice the change.
      if (!next.delete(key)) next.add(key)
      collapse(next)
    },
    // Replaces the stored set instead of adding to it; keys without a group at the moment are
    // dropped.
    onCollapseAll: () => collapse(new Set(groups.map(({ key }) => key))),
    onExpandAll: () => collapse(new Set()),
  }
}

/** What keys and presses on a row do. */
function useRowActions(rename: (session: SessionMeta) => void) {
  const { handleDeleteWithToast } = useShellSessionActions()
  const showSession = useShowSession()
  const batch = useSessionBatch()
  const { isCompactMode } = useAppShellContext()
  return {
    // Moving by key shows the session but leaves the focus in the list, so that the next key moves
    // on. A press also puts the caret into the chat, except on touch devices.
    onShow: ({ id }: SessionMeta, by: 'key' | 'press') => {
      // In a narrow window the session would take the list's place.
      if (by === 'key' && isCompactMode) return
      // Begins before the session is shown, so that the measured time includes the switch itself.
      rendererPerf.startSessionSwitch(id)
      showSession(id, by)
      // Who opens a chat with the mouse goes on in it: what is typed next is a message, not keys of the list.
      if (by === 'press' && !isTouchDevice()) dispatchFocusInputEvent({ sessionId: id })
    },
    onActivate: ({ id }: SessionMeta) => {
      // Several are not shown as a chat.
      if (batch.count > 1) return
      // Passed on as a press, and without the check for narrow windows: activating a row opens its
      // session there too.
      showSession(id, 'press')
      dispatchFocusInputEvent({ sessionId: id })
    },
    onShowBeside: ({ id }: SessionMeta) => showSessionBeside(id),
    onKey: (event: KeyboardEvent, session: SessionMeta) => {
      // Renaming takes the row's own session even when several are selected, while deleting takes
      // the whole selection once it holds more than one. Other keys return early and keep their
      // default effect.
      if (event.key === 'r' || event.key === 'R') rename(session)
      else if (event.key !== 'Delete' && event.key !== 'Backspace') return
      else if (batch.count > 1) void batch.remove()
      else void handleDeleteWithToast(session.id, false, getSessionTitle(session))
      event.preventDefault()
    },
  }
}

/** It stays the same while sessions come and go. */
function useRowContext(onRename: (session: SessionMeta) => void) {
  const { onSessionStatusChange } = useAppShellContext()
  const workspaceId = useAtomValue(windowWorkspaceIdAtom)
  const statuses = useAtomValue(sessionStatusesAtom)
  const { handleArchiveWithToast, handleUnarchiveWithToast } = useShellSessionActions()
  const operations = useStableCallbacks({
    onRename,
    onSessionStatusChange,
    onArchive: handleArchiveWithToast,
    onUnarchive: handleUnarchiveWithToast,
  })
  // Every row reads this context, and a new value redraws them all in spite of memo. With stable
  // callbacks only another workspace or changed statuses make a new one.
  return useMemo(() => ({ ...operations, workspaceId, statuses }), [operations, workspaceId, statuses])
}
