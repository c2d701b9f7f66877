import { expect, test, vi } from 'vitest'
import { loadViewFiltersMap, readViewFiltersMap } from './stored-view-filters'

const readsAs = (stored: Record<string, unknown>, read: () => unknown) => {
  vi.stubGlobal('localStorage', {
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
  readsAs({ 'lumet-list-filter': [], 'lumet-label-filter': [] }, loadViewFiltersMap).toEqual({})
  // A workspace has its own, or none.
  readsAs({ 'lumet-list-filter': ['todo'] }, () => readViewFiltersMap('ws')).toEqual({})
})
