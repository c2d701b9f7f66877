/*
 * Checks the helpers and jotai atoms behind the browser panel: how an area becomes whole pixels,
 * which instances stay listed, in what order they are sorted and what name an address is given.
 * The tests work on plain objects and a fresh store, so nothing is rendered.
 */
import type { BrowserInstanceInfo } from '@lumet/shared/protocol/contracts/browser-pane'
import { createStore } from 'jotai'
import { expect, test } from 'vitest'
import {
  browserInstancesAtom,
  dockedBrowserAtom,
  removeBrowserInstanceAtom,
  updateBrowserInstanceAtom,
} from '@/atoms/browser-instances'
import { getHostname } from '@/lib/display-host'
import { sortInstances } from './BrowserTabStrip'
import { toDockArea } from './use-dock-area'

/**
 * The cast lets a test give only the fields it needs; those left out are undefined at run time.
 */
const instance = (id: string, fields: Partial<BrowserInstanceInfo> = {}) =>
  ({ id, isVisible: true, presentation: 'docked', isDockedHere: true, ...fields }) as BrowserInstanceInfo

test('the docked page covers whole pixels inside its area', () => {
  const area = { left: 100.4, right: 700.2, top: 48.6, bottom: 900.9 } as DOMRect
  // Left 100.4 goes up to 101, plus the inset of 4 makes 105; right 700.2 goes down to 700, so 595
  // remain.
  expect(toDockArea(area)).toEqual({ x: 105, y: 49, width: 595, height: 851 })
  // 105 − 105 leaves no width.
  expect(toDockArea({ ...area, right: 105 })).toBeUndefined()
})

test('a closed page stays away, though late news of it arrives; that of the chats’ links may come back', () => {
  const store = createStore()
  const ids = () => store.get(browserInstancesAtom).map(({ id }) => id)
  for (const id of ['a', 'built-in-browser', 'b']) store.set(updateBrowserInstanceAtom, instance(id))
  store.set(updateBrowserInstanceAtom, instance('a', { isDockedHere: false }))
  expect(ids()).toEqual(['a', 'built-in-browser', 'b'])
  // 'b' is docked here too, but stands later in the list.
  expect(store.get(dockedBrowserAtom)?.id).toBe('built-in-browser')
  for (const id of ['a', 'built-in-browser']) store.set(removeBrowserInstanceAtom, id)
  for (const id of ['a', 'built-in-browser']) store.set(updateBrowserInstanceAtom, instance(id))
  // Coming back means being added anew, hence behind 'b'.
  expect(ids()).toEqual(['b', 'built-in-browser'])
})

test('the pages of the active chat come first', () => {
  const all = [instance('c'), instance('b', { boundSessionId: 's' }), instance('a')]
  expect(sortInstances(all, 's').map(({ id }) => id)).toEqual(['b', 'a', 'c'])
  expect(sortInstances(all).map(({ id }) => id)).toEqual(['a', 'b', 'c'])
})

test.each([
  ['', 'New Tab'],
  ['about:blank', 'New Tab'],
  ['https://www.shop.test/a', 'shop.test'],
  ['file:///home/me/a%20b.html', 'a b.html'],
  ['file:///home/me/', 'Local File'],
  ['mailto:a@b.test', 'mailto'],
  ['no address', 'no address'],
])('%j is shown as %s', (address, name) => {
  expect(getHostname(address)).toBe(name)
})
