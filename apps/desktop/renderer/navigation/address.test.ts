import { expect, test } from 'vitest'
import { needsLists, readAddress, replaceFocusedRoute, writeAddress } from './address'
import type { NavigationState } from './navigation-types'

const choose = (state: NavigationState): NavigationState =>
  state.navigator === 'sessions' ? { ...state, details: { type: 'session', sessionId: 'chosen' } } : state
const A = 'allSessions/session/a'
const panels = [
  { route: A, proportion: 1 },
  { route: 'settings/ai', proportion: 0 },
] as const

test('an address brings back the panels that were written into it', () => {
  const query = writeAddress('?focused=true', { panels: [...panels], focusedIndex: 1, workspaceSlug: 'w' })
  expect(new URLSearchParams(query).get('focused')).toBe('true')
  expect(readAddress(query, choose)).toEqual({ panels, focusedIndex: 1 })
  const single = writeAddress(query, { panels: [panels[0]], focusedIndex: 0 })
  expect(single).toBe('?focused=true&ws=w&route=allSessions%2Fsession%2Fa')
  expect(readAddress(replaceFocusedRoute(query, 'ontology'), choose).panels).toEqual([
    panels[0],
    { route: 'ontology', proportion: 0 },
  ])
})

test('only a list without an item has one chosen', () => {
  const routesOf = (query: string) => readAddress(query, choose).panels.map(({ route }) => route)
  expect(routesOf(`?panels=flagged,${A},settings`)).toEqual([
    'flagged/session/chosen',
    'allSessions/session/a',
    'settings/general',
  ])
  expect(routesOf('?route=action/new-session')).toEqual([])
  expect(['?route=flagged', `?route=${A}`, '?route=settings'].map(needsLists)).toEqual([true, false, false])
})
