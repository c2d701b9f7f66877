/*
 * Drives the panel stack through its write atoms and reads back ids, routes, shares and focus.
 * Values live in the store and not in the atoms, so a fresh store for each test starts without
 * panels. Ids contain a counter and the time, so the tests compare them with ids read earlier
 * instead of fixed strings.
 */
import { createStore } from 'jotai'
import { beforeEach, expect, test } from 'vitest'
import type { ViewRoute } from './compound-route'
import {
  closePanelAtom,
  focusedPanelIdAtom,
  focusedPanelIndexAtom,
  focusedSessionIdAtom,
  focusNextPanelAtom,
  panelStackAtom,
  pushPanelAtom,
  reconcilePanelStackAtom,
  updateFocusedPanelRouteAtom,
} from './panel-stack'

const A = 'allSessions/session/a'
const B = 'allSessions/session/b'
const C = 'sources/source/c'
let store: ReturnType<typeof createStore>
const ids = () => store.get(panelStackAtom).map(({ id }) => id)
const shown = () => store.get(panelStackAtom).map(({ route }) => route)
const shares = () => store.get(panelStackAtom).map(({ proportion }) => proportion)
const show = (panels: [ViewRoute, number][], focusedIndex?: number) =>
  store.set(
    reconcilePanelStackAtom,
    panels.map(([route, proportion]) => ({ route, proportion })),
    focusedIndex,
  )

beforeEach(() => {
  store = createStore()
})

test('a new panel opens where it is asked for and takes the focus', () => {
  // With no panel yet, this makes the first one, with the whole width.
  store.set(updateFocusedPanelRouteAtom, A)
  store.set(pushPanelAtom, { route: B })
  expect(shares()).toEqual([1, 0])
  store.set(pushPanelAtom, { route: C, afterIndex: 0 })
  expect(shown()).toEqual([A, C, B])
  expect(store.get(focusedPanelIndexAtom)).toBe(1)
  // From C at index 1 the focus goes on to B at index 2.
  store.set(focusNextPanelAtom)
  expect(store.get(focusedSessionIdAtom)).toBe('b')
  store.set(updateFocusedPanelRouteAtom, 'settings')
  expect(shown()).toEqual([A, C, 'settings'])
})

test('closing the focused panel hands the focus to its neighbour', () => {
  show([[A, 0.5], [B, 0.25], [C, 0.25]], 0) // prettier-ignore
  const [a, b, c] = ids()
  // The shares left, 0.25 and 0.25, are scaled by their sum of 0.5 to 0.5 each.
  store.set(closePanelAtom, a!)
  expect([store.get(focusedPanelIdAtom), shares()]).toEqual([b, [0.5, 0.5]])
  store.set(closePanelAtom, b!)
  store.set(closePanelAtom, c!)
  expect([store.get(focusedPanelIdAtom), ids()]).toEqual([null, []])
})

test('panels that can stay keep their pages', () => {
  expect(show([[A, 0.5], [A, 0.5]], 1)).toBe(true) // prettier-ignore
  const [first, second] = ids()
  // Scaled to a sum of 1, the shares are about 0.4998 and 0.5002, within the tolerance of 0.001,
  // so nothing counts as changed.
  expect(show([[A, 0.5], [A, 0.5004]], 1)).toBe(false) // prettier-ignore
  expect(store.get(focusedPanelIdAtom)).toBe(second)
  show([[A, 1], [B, 1]]) // prettier-ignore
  expect(ids()).toEqual([first, second])
  // Ids follow their routes when the order changes.
  show([[B, 1], [A, 1]]) // prettier-ignore
  expect(ids()).toEqual([second, first])
  // No panel shows C, so the one in first place takes it over.
  show([[C, 1]])
  expect(ids()).toEqual([second])
})
