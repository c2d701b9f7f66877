/*
 * Checks how stored filters are read, older list forms included, and that a deleted label stops
 * counting. Storage is replaced by a stub in each case.
 */
import { createStore } from 'jotai'
import { expect, test, vi } from 'vitest'
import { labelsAtom } from '@/atoms/page-cells'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { viewFiltersAtom } from './session-list'
import { loadViewFiltersMap, readViewFiltersMap } from './stored-view-filters'

const readsAs = (stored: Record<string, unknown>, read: () => unknown) => {
  vi.stubGlobal('localStorage', {
    // Stored values are JSON texts, and a missing key reads as null.
    getItem: (key: string) => (key in stored ? JSON.stringify(stored[key]) : null),
  })
  return expect(read())
}

test('filters of earlier versions, which were lists, include what they name', () => {
  const todo = { statuses: { todo: 'include' }, labels: {} }
  const places = { allSessions: { statuses: ['todo'], labels: [] }, flagged: { statuses: [], labels: [] } }
  readsAs({ 'lumet-view-filters': places }, loadViewFiltersMap).toEqual({
    allSessions: todo,
    flagged: { statuses: {}, labels: {} },
  })
  readsAs({ 'lumet-list-filter': ['todo'] }, loadViewFiltersMap).toEqual({ allSessions: todo })
  // Two empty lists leave no entry for any place.
  readsAs({ 'lumet-list-filter': [], 'lumet-label-filter': [] }, loadViewFiltersMap).toEqual({})
  // A workspace has its own, or none.
  readsAs({ 'lumet-list-filter': ['todo'] }, () => readViewFiltersMap('ws')).toEqual({})
})

test('a label that was deleted no longer narrows a list', () => {
  // setItem is needed because changing the filters also stores them.
  vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => {} })
  const store = createStore()
  store.set(windowWorkspaceIdAtom, 'ws')
  const labels = { gone: 'exclude', kept: 'include' } as const
  store.set(viewFiltersAtom, () => ({ statuses: {}, labels }))
  // The label list is still empty, so nothing is taken for deleted yet.
  expect(store.get(viewFiltersAtom).labels).toEqual(labels)
  // "kept" lies below another label and must be found there; "gone" is nowhere in the tree.
  store.set(labelsAtom, [{ id: 'top', name: 'Top', children: [{ id: 'kept', name: 'Kept' }] }])
  expect(store.get(viewFiltersAtom).labels).toEqual({ kept: 'include' })
})
