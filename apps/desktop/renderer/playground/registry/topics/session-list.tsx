/*
 * Shows the real session list, its actions and the multi-select panel over made-up sessions. The
 * control values become props of a demo component, which turns them into a list of sessions and
 * into initial atom values for a playground store. The list and panels take no props here, so
 * their state has to be in that store or the shell context. Since the store is prepared from the
 * props once, a changed prop takes effect by remounting the provider under a new key; compact mode
 * is the exception and goes through the context.
 */
import type { Session } from '@lumet/shared/sessions/session-projection'
import { getDefaultStatusConfig } from '@lumet/shared/statuses/default-statuses'
import { sessionSelection } from '@/atoms/entity-selection'
import { sessionStatusesAtom } from '@/atoms/page-cells'
import { pendingPermissionsAtom, sessionsLoadedAtom } from '@/atoms/window-state'
import { SessionList } from '@/components/session-list/SessionList'
import { SessionListActions } from '@/components/session-list/SessionListActions'
import { SessionMultiSelectPanel } from '@/components/session-list/SessionMultiSelectPanel'
import { selectAll } from '@/lib/multi-select'
import { routes } from '@/navigation/navigate'
import { pushPanelAtom } from '@/navigation/panel-stack'
import type { ChatGroupingMode } from '@/navigation/session-groups'
import { chatGroupingModeAtom, sessionSearchAtom } from '@/navigation/session-list'
import { PLAYGROUND_WORKSPACE_ID } from '../../mock-messaging'
import { PlaygroundAppShellProvider } from '../../PlaygroundAppShellProvider'
import { entry } from '../entry'

const MINUTE = 60_000
/**
 * Fills in a complete session whose last message lies the given number of minutes in the past: 5
 * gives a time 300,000 ms before the call. The extra fields are spread last and replace defaults,
 * as when s3 turns isProcessing to true.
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
 * Built once when the module loads, so these times stay fixed while the playground is open. The
 * ages are spread out to give date grouping something to separate: s5 at 1500 minutes is 25 hours
 * old, and s7 is 40 days old. The demo selects sessions by these ids, so renaming s2, s3 or s4
 * means changing it too.
 */
const SESSIONS = [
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
/**
 * Takes the first sessions from the fixed seven and generates the rest. A count of 3 asks for -4
 * extra, which Array.from treats as length 0, so three remain; 2000 adds 1993, with ids n0 to
 * n1992, each 20 minutes older than the one before. The count must not be negative, because
 * slice(0, -1) would return six sessions instead of none.
 */
const withMore = (count: number) => [
  ...SESSIONS.slice(0, count),
  ...Array.from({ length: count - SESSIONS.length }, (_, i) => session(`n${i}`, `Session ${i}`, i * 20)),
]

interface SessionListDemoProps {
  count: number
  grouping: ChatGroupingMode
  query: string
  isSelecting: boolean
  isCompactMode: boolean
  isLoading: boolean
}

/**
 * Splits off isCompactMode so that it stays out of the key: toggling it re-renders the same store,
 * while a change to any other field starts afresh.
 */
function SessionListDemo({ isCompactMode, ...state }: SessionListDemoProps) {
  const { count, grouping, query, isSelecting, isLoading } = state
  return (
    <PlaygroundAppShellProvider
      // What it is given is read once.
      key={JSON.stringify(state)}
      sessions={withMore(Math.max(0, count))}
      prepare={(store) => {
        store.set(sessionStatusesAtom, getDefaultStatusConfig().statuses)
        // Gives s2 an entry whose list is empty, which is not the same as having no entry.
        store.set(pendingPermissionsAtom, new Map([['s2', []]]))
        // Inverted on purpose: 'Empty' and 'Loading' both have zero sessions, and this value is
        // what tells them apart.
        store.set(sessionsLoadedAtom, !isLoading)
        store.set(chatGroupingModeAtom, grouping)
        // An empty query leaves the search atom at its initial value rather than activating a
        // search for nothing.
        if (query) store.set(sessionSearchAtom, { isActive: true, query })
        if (isSelecting) {
          // These ids belong to the fixed sessions, and all three are present only from a count of
          // 4 upwards.
          store.set(sessionSelection.stateAtom, selectAll(['s2', 's3', 's4']))
          // Otherwise the selection follows what is shown.
          store.set(pushPanelAtom, { route: routes.view.allSessions('s2') })
        }
      }}
      context={{ isCompactMode }}
    >
      <div className="flex h-full">
        <section className="flex w-70 shrink-0 flex-col border-r bg-navigator">
          <div className="flex justify-end p-2">
            <SessionListActions />
          </div>
          <SessionList />
        </section>
        {isSelecting && (
          <section className="flex min-w-0 flex-1 flex-col">
            <SessionMultiSelectPanel />
          </section>
        )}
      </div>
    </PlaygroundAppShellProvider>
  )
}

/**
 * Variants name only the props they change. The default count follows the length of the fixed
 * list, so a session added there appears without an edit here.
 */
export const sessionListComponents = [
  entry({
    id: 'session-list',
    name: 'SessionList',
    category: 'Lists',
    description: 'The sessions of a workspace, grouped and searched',
    component: SessionListDemo,
    layout: 'full',
    props: [
      { name: 'count', control: { type: 'number', min: 0, step: 1 }, defaultValue: SESSIONS.length },
      {
        name: 'grouping',
        control: {
          type: 'select',
          options: ['date', 'status', 'none'].map((value) => ({ label: value, value })),
        },
        defaultValue: 'date',
      },
      { name: 'query', control: { type: 'string' }, defaultValue: '' },
      { name: 'isSelecting', control: { type: 'boolean' }, defaultValue: false },
      { name: 'isCompactMode', control: { type: 'boolean' }, defaultValue: false },
      { name: 'isLoading', control: { type: 'boolean' }, defaultValue: false },
    ],
    variants: [
      { name: 'By status', props: { grouping: 'status' } },
      { name: 'Search', props: { query: 're' } },
      { name: 'Nothing found', props: { query: 'nowhere' } },
      { name: 'Several selected', props: { isSelecting: true } },
      { name: 'Narrow window', props: { isCompactMode: true, grouping: 'none' } },
      { name: 'Empty', props: { count: 0 } },
      { name: 'Loading', props: { count: 0, isLoading: true } },
      { name: 'Many', props: { count: 2000 } },
    ],
  }),
]
