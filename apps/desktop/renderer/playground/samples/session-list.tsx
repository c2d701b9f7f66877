import { getDefaultStatusConfig } from '@lumet/shared/statuses/default-statuses'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { useStore } from 'jotai'
import { useEffect, useState, type ReactNode } from 'react'
import { ActionRegistryProvider } from '@/actions/ActionRegistryProvider'
import { sessionSelection } from '@/atoms/entity-selection'
import { chatGroupingModeAtom, sessionSearchAtom } from '@/navigation/session-list'
import { sessionStatusesAtom } from '@/atoms/page-cells'
import { pendingPermissionsAtom, sessionsLoadedAtom } from '@/atoms/window-state'
import { SessionList } from '@/components/session-list/SessionList'
import { SessionListActions } from '@/components/session-list/SessionListActions'
import { SessionMultiSelectPanel } from '@/components/session-list/SessionMultiSelectPanel'
import type { ChatGroupingMode } from '@/navigation/session-groups'
import { selectAll } from '@/lib/multi-select'
import { NavigationContext, type NavigationContextType } from '@/navigation/navigation-context'
import { log } from '../mock-log'
import { PLAYGROUND_WORKSPACE_ID } from '../mock-messaging'
import { MockShell } from '../MockShell'

const MINUTE = 60_000
/**
 * Times are given as minutes before the page was loaded, so the groups by date stay the same on
 * any day. `more` is spread last and can replace any of the defaults.
 */
const session = (id: string, name: string, minutes: number, more: Partial<Session> = {}): Session => ({
  id,
  name,
  workspaceId: PLAYGROUND_WORKSPACE_ID,
  workspaceName: 'Playground',
  workspaceRootPath: '/mock',
  lastMessageAt: Date.now() - minutes * MINUTE,
  messages: [],
  messageCount: 2,
  lastFinalMessageId: 'm',
  isProcessing: false,
  ...more,
})

/**
 * Covers the marks that a row can carry, such as unread, flagged, processing and shared, and ages
 * from 5 minutes to 40 days. The ids are used elsewhere: `s2` has an entry among the pending
 * permissions, `s2` to `s4` get selected, and `s6` is the one that a content search finds.
 */
const sessions = [
  session('s1', 'Fix authentication bug in login flow', 5, {
    sessionStatus: 'needs-review',
    hasUnread: true,
    isFlagged: true,
  }),
  session('s2', 'Implement search functionality across all of the sessions', 30, { lastMessageRole: 'plan' }),
  session('s3', 'Review pull request #42', 60, {
    sessionStatus: 'done',
    isProcessing: true,
    hasUnread: true,
    preview: 'Please look at the changes to the import of orders and say what could break.',
  }),
  session('s4', 'Debug API response handling and error states', 120, { isAsyncOperationOngoing: true }),
  session('s5', '顧客別の売上を四半期ごとに比較する', 1500, { sessionStatus: 'backlog' }),
  session('s6', 'Revenue', 1600, { sessionStatus: 'cancelled' }),
  session('s7', 'Churn by region', 60 * 24 * 40, { sharedUrl: 'https://example.com/s7' }),
]

Object.assign(window.desktopApi, {
  listViews: async () => [],
  onLabelsChanged: () => () => {},
  readWorkspaceImage: async () => null,
  // Ignores the text of the sessions. `xyz` finds nothing, and any other query reports 12 matches
  // in `s6`.
  searchSessionContent: async (_workspace: string, query: string) =>
    query === 'xyz' ? [] : [{ sessionId: 's6', matchCount: 12, matches: [] }],
})

/**
 * The cast hides that only these two members exist. If the list comes to use another part of the
 * navigation, it will be undefined at run time without a type error, and must be added here.
 */
const navigation = {
  navigationState: { navigator: 'sessions', filter: { kind: 'allSessions' }, details: null },
  navigateToSession: (id: string) => log('navigateToSession', id),
} as unknown as NavigationContextType

interface ListStateProps {
  label: string
  /**
   * Left out, the shared samples are used; an empty array is kept as it is, which the empty and
   * loading states rely on.
   */
  sessions?: Session[]
  grouping?: ChatGroupingMode
  query?: string
  isSelected?: boolean
  isCompactMode?: boolean
  isLoading?: boolean
}

/** `&count=` shows one list of as many sessions. */
const count = Number(new URLSearchParams(window.location.search).get('count'))
/**
 * Without the parameter the count is 0, as `Number(null)` gives, so this is empty and the page
 * shows the separate states. Text that is no number ends the same way. Sessions are 20 minutes
 * apart, so 100 of them reach back 33 hours and spread over several dates.
 */
const many = Array.from({ length: count }, (_, i) => session(`n${i}`, `Session ${i} about orders`, i * 20))

export default function SessionListSample() {
  return (
    <ActionRegistryProvider>
      <NavigationContext value={navigation}>
        <main className="flex flex-wrap gap-4 p-4">
          {count > 0 ? <ListState label="many" sessions={many} /> : <AllStates />}
        </main>
      </NavigationContext>
    </ActionRegistryProvider>
  )
}

/**
 * Loading differs from empty only in the flag, since both pass no sessions.
 */
function AllStates() {
  return (
    <>
      <ListState label="by date" />
      <ListState label="by status" grouping="status" />
      <ListState label="search" query="re" />
      <ListState label="nothing found" query="xyz" />
      <ListState label="selected" isSelected />
      <ListState label="narrow window" isCompactMode grouping="none" />
      <ListState label="empty" sessions={[]} />
      <ListState label="loading" sessions={[]} isLoading />
    </>
  )
}

/**
 * The lists give the same atoms different values, so each one needs the store of its own shell.
 * The wrapper must stand inside the shell to reach that store.
 */
function ListState({ label, isSelected, isCompactMode, ...state }: ListStateProps) {
  return (
    <MockShell
      sessions={state.sessions ?? sessions}
      prepare={(store) => {
        // The grouping by status takes its groups from here, so the default statuses are set
        // before the list is drawn.
        store.set(sessionStatusesAtom, getDefaultStatusConfig().statuses)
        store.set(pendingPermissionsAtom, new Map([['s2', []]]))
      }}
      context={{ isCompactMode }}
    >
      <InState {...state} isSelected={isSelected}>
        <section className="flex h-105 w-70 flex-col rounded-lg bg-navigator shadow-middle">
          <div className="flex justify-between p-2 text-xs text-muted-foreground">
            {label} <SessionListActions />
          </div>
          <SessionList />
        </section>
        {isSelected && (
          <section className="flex h-105 w-100 flex-col rounded-lg bg-background shadow-middle">
            <SessionMultiSelectPanel />
          </section>
        )}
      </InState>
    </MockShell>
  )
}

function InState({
  grouping = 'date',
  query,
  isSelected,
  isLoading = false,
  children,
}: Omit<ListStateProps, 'label'> & { children: ReactNode }) {
  const store = useStore()
  // The initializer of the state runs during the first render, before the children render, so
  // their first drawing already has the right grouping and search. An effect would come too late
  // for that. It does not run again for new props, so changing them later has no effect on these
  // atoms.
  useState(() => {
    store.set(sessionsLoadedAtom, !isLoading)
    store.set(chatGroupingModeAtom, grouping)
    if (query) store.set(sessionSearchAtom, { isActive: true, query })
  })
  // On mounting, React runs the effects of children before those of their parent, so this
  // selection comes after whatever the list sets up in its own effects.
  useEffect(() => {
    if (isSelected) store.set(sessionSelection.stateAtom, selectAll(['s2', 's3', 's4']))
  }, [store, isSelected])
  return children
}
