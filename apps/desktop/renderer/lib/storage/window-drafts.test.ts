/*
 * Checks how a window takes over drafts that lie in local storage under another window's key.
 * Storages and the lock manager are faked, and a granted lock is never released, as in a window
 * that stays open.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { createWindowDrafts } from './window-drafts'

/**
 * Items are the object's own properties and the methods sit on the prototype, so
 * `Object.keys(localStorage)` lists just the stored keys, as it does in a browser.
 */
class FakeStorage {
  [key: string]: unknown
  getItem(key: string) {
    return this[key] ?? null
  }
  setItem(key: string, value: string) {
    this[key] = value
  }
  removeItem(key: string) {
    delete this[key]
  }
}

afterEach(() => void vi.unstubAllGlobals())

test('a window finds what was typed before the start, though the browser fails to lock it at first', async () => {
  const [tab, kept] = [new FakeStorage(), new FakeStorage()]
  const drafts = { new: { text: 'Which products' } }
  kept.setItem('lumet-window-drafts:1', JSON.stringify({ workspaceId: 'w', drafts }))
  // The first request rejects, so `hold` has to try again; later ones grant the lock at once.
  const request = vi
    .fn((_key, _options, take: (lock: object) => unknown) => (take({}), new Promise(() => {})))
    .mockRejectedValueOnce(new Error('The provided callback is no longer runnable.'))
  vi.stubGlobal('sessionStorage', tab)
  vi.stubGlobal('localStorage', kept)
  vi.stubGlobal('navigator', { locks: { request } })
  expect(await createWindowDrafts(() => 'w').load()).toEqual(drafts)
})

test('a window finds what a killed one has left in the workspace that it enters, unless it has something itself', async () => {
  const kept = new FakeStorage()
  const drafts = { new: { text: 'Dear colleague' } }
  kept.setItem('lumet-window-drafts:1', JSON.stringify({ workspaceId: 'w', drafts }))
  const request = (_key: string, _options: object, take: (lock: object) => unknown) => (
    take({}),
    new Promise(() => {})
  )
  vi.stubGlobal('sessionStorage', new FakeStorage())
  vi.stubGlobal('localStorage', kept)
  vi.stubGlobal('navigator', { locks: { request } })
  let workspaceId = 'v'
  const window = createWindowDrafts(() => workspaceId)
  // The stored drafts belong to 'w', so a window in 'v' leaves them alone.
  expect(await window.load()).toEqual({})
  window.save('new', { text: 'Own' })
  workspaceId = 'w'
  expect(await window.takeLeft()).toEqual({})
  // Without its last draft the window has nothing of its own, so `takeLeft` gives up its key and
  // searches again.
  window.save('new', undefined)
  expect(await window.takeLeft()).toEqual(drafts)
})
