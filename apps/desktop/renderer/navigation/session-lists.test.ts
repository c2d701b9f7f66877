/*
 * Checks what the session lists show: which sessions pass a filter, how they are ordered, grouped
 * and folded, how search results rank, and how ages and titles read. The filter cases share one
 * small set of sessions and a label tree, and compare the ids joined in order.
 */
import { setupI18n } from '@lumet/shared/i18n/setup'
import { expect, test } from 'vitest'
import type { SessionMeta } from '@/atoms/session-meta'
import type { SessionFilter } from './navigation-types'
import { createSessionFilter, type SessionFilters } from './session-filter'
import {
  getCollapseGroupKey,
  buildCollapsedGroupsScopeSuffix,
  groupSessions,
  orderSessions,
} from './session-groups'
import { rankSearchResults } from './session-search'
import { formatSessionRelativeTime } from '@/lib/sessions/session-time'
import { getSessionPreviewText, getSessionTitle } from '@/lib/sessions/session-title'

// Has to run before the tests that expect English texts such as "Just now" and "New chat".
setupI18n()

/**
 * The id doubles as the name, so the search test can expect titles by listing ids.
 */
const session = (id: string, more: Partial<SessionMeta> = {}) => ({ id, name: id, ...more }) as SessionMeta
const idsOf = (sessions: readonly SessionMeta[]) => sessions.map(({ id }) => id).join(' ')

const all = [
  session('plain'),
  session('done', { sessionStatus: 'done', isFlagged: true }),
  session('high', { labels: ['high::3'] }),
  session('both', { labels: ['low', 'high'], sessionStatus: '' }),
  session('old', { isArchived: true, isFlagged: true, labels: ['high'] }),
]
const labels = [
  {
    id: 'priority',
    name: 'Priority',
    children: [
      { id: 'high', name: 'High' },
      { id: 'low', name: 'Low' },
    ],
  },
]

// The first column is the kind of place. Where a filter needs an id, the second column supplies
// the whole filter and replaces it.
test.each<[SessionFilter['kind'], Partial<SessionFilters>, string]>([
  ['allSessions', {}, 'plain done high both'],
  ['flagged', {}, 'done'],
  ['archived', {}, 'old'],
  ['state', { filter: { kind: 'state', stateId: 'todo' } }, 'plain high both'],
  ['label', { filter: { kind: 'label', labelId: '__all__' } }, 'high both'],
  ['label', { filter: { kind: 'label', labelId: 'priority' } }, 'high both'],
  ['view', { filter: { kind: 'view', viewId: 'v' } }, 'done'],
  ['allSessions', { statusFilter: { done: 'exclude' } }, 'plain high both'],
  ['allSessions', { statusFilter: { done: 'include', todo: 'include' } }, 'plain done high both'],
  ['allSessions', { labelFilter: { priority: 'include', low: 'exclude' } }, 'high'],
  ['archived', { statusFilter: { done: 'include' } }, ''],
])('%s %o lists %s', (kind, filters, listed) => {
  const isListed = createSessionFilter({
    filter: { kind } as SessionFilter,
    labels,
    // View "v" holds the flagged sessions. "old" is flagged too, yet the view lists only "done",
    // because archived sessions are removed first.
    evaluateViews: ({ isFlagged }) => (isFlagged ? [{ id: 'v', name: 'V', expression: '' }] : []),
    ...filters,
  })
  expect(idsOf(all.filter(isListed))).toBe(listed)
})

test('groups stand by day or by status, flagged sessions first, and can be folded when there are several', () => {
  // Months count from 0, so 2 is March. The dates are local, as are the days by which sessions are
  // grouped.
  const day = (number: number, hour = 10) => new Date(2026, 2, number, hour).getTime()
  const sessions = [
    session('a', { lastMessageAt: day(3) }),
    session('b', { lastMessageAt: day(5, 9), sessionStatus: 'done' }),
    session('c', { lastMessageAt: day(5, 12), sessionStatus: 'gone' }),
    session('d', { lastMessageAt: day(3, 8), isFlagged: true }),
    session('e', { lastMessageAt: day(5), hidden: true }),
  ]
  const byDate = orderSessions(sessions, 'date')
  // The later day comes first. Within the 3rd, "d" precedes "a" although it is older, because it
  // is flagged; the hidden "e" is left out.
  expect(idsOf(byDate)).toBe('c b d a')
  expect(idsOf(orderSessions(sessions, 'status', ['done', 'todo']))).toBe('b d a c')
  expect(idsOf(orderSessions(sessions, 'none'))).toBe('d c b a')

  // The key is the start of the 3rd, which "a" shares with "d", so folding it hides two sessions.
  const folded = new Set([getCollapseGroupKey(sessions[0]!, 'date')])
  const shown = groupSessions(byDate, 'date', folded)
  expect(shown.map(({ sessions, collapsedCount }) => [idsOf(sessions), collapsedCount])).toEqual([
    ['c b', undefined],
    ['', 2],
  ])
  // Only the sessions of the 3rd remain. They form a single group, which stays open although its
  // key is folded.
  expect(groupSessions(byDate.slice(2), 'date', folded)[0]?.sessions).toHaveLength(2)
  const scope = buildCollapsedGroupsScopeSuffix('w', { kind: 'view', viewId: 'mine+active' }, 'date')
  expect(scope).toBe('ws=w|filter=view:mine%2Bactive|group=date')
})

test('a search puts good titles first, then many matches', () => {
  // Keyed by session id. The 20 matches of "x" must not lift it above any title that contains the
  // text.
  const found = new Map([
    ['x', { matchCount: 20, snippet: '' }],
    ['Old orders', { matchCount: 9, snippet: '' }],
  ])
  const sessions = ['x', 'Reorders', 'My orders', 'Old orders', 'Orders', 'y'].map((name) => session(name))
  const { matching, others } = rankSearchResults(sessions, 'orders ', found, ({ id }) => id !== 'x')
  // The exact title scores 4. "Old orders" and "My orders" both score 2 and are parted by 9
  // matches against 0. "Reorders" scores 1, as the text begins inside a word, and "y" has neither
  // title nor match.
  expect([idsOf(matching), idsOf(others)]).toEqual(['Orders Old orders My orders Reorders', 'x'])
  const many = Array.from({ length: 101 }, (_, i) => session(`orders ${i}`))
  expect(rankSearchResults(many, 'orders', found, () => true)).toMatchObject({ hasMore: true })
  // 100 results fit exactly; it takes the 101st to report more.
  expect(rankSearchResults(many.slice(1), 'orders', found, () => true)).toMatchObject({ hasMore: false })
})

// Ages are cut, not rounded: 23.9 hours still reads "23h".
test.each([
  [59_999, 'common.justNow'],
  [60_000, '1m'],
  [59 * 60_000, '59m'],
  [23.9 * 3_600_000, '23h'],
  [24 * 3_600_000, '1d'],
  [45 * 86_400_000, '1mo'],
  [362 * 86_400_000, '1y'],
])('%i ms ago is %s', (age, text) => {
  const now = Date.UTC(2026, 0, 15)
  expect(formatSessionRelativeTime(now - age, now)).toBe(text.startsWith('common') ? 'Just now' : text)
})

test('a session without a name is called after what was asked', () => {
  // The edit request goes with its content, while other tags lose just their signs, and line
  // breaks become single spaces.
  const preview = '<edit_request>\nhidden</edit_request> Compare\n  <b>orders</b>'
  expect(getSessionTitle({ preview })).toBe('Compare orders')
  expect(getSessionTitle({ preview: '<b></b>' })).toBe('New chat')
  expect(getSessionPreviewText({ preview })).toBeUndefined()
  // The preview has 150 characters and is shortened to 89.
  expect(getSessionPreviewText({ name: 'Q3', preview: 'word '.repeat(30) })).toHaveLength(89)
})
