/*
 * Checks that `writeAddress` and `readAddress` undo each other, and what addresses typed by hand
 * lead to.
 */
import { expect, test } from 'vitest'
import { readAddress, applyFocusedRouteToSearchParams, writeAddress } from './address'

const A = 'allSessions/session/a'
const panels = [
  { route: A, proportion: 1 },
  { route: 'settings/ai', proportion: 0 },
] as const

test('an address brings back the panels that were written into it', () => {
  const query = writeAddress('?focused=true', { panels: [...panels], focusedIndex: 1, workspaceSlug: 'w' })
  expect(new URLSearchParams(query).get('focused')).toBe('true')
  // Proportions are written as 1.0000 and 0.0000 and come back as numbers.
  expect(readAddress(query)).toEqual({ panels, focusedIndex: 1 })
  // One panel needs neither `panels` nor `fi`, so both go. `ws` stays although no slug is given.
  const single = writeAddress(query, { panels: [panels[0]], focusedIndex: 0 })
  expect(single).toBe('?focused=true&ws=w&route=allSessions%2Fsession%2Fa')
  expect(readAddress(applyFocusedRouteToSearchParams(query, 'ontology')).panels).toEqual([
    panels[0],
    { route: 'ontology', proportion: 0 },
  ])
})

test('an address is taken as it stands', () => {
  const routesOf = (query: string) => readAddress(query).panels.map(({ route }) => route)
  // `settings` names no page and is written out in full.
  expect(routesOf(`?panels=flagged,${A},settings`)).toEqual(['flagged', A, 'settings/general'])
  // An action is no view, so no panel comes of it.
  expect(routesOf('?route=action/new-session')).toEqual([])
})
