import { beforeEach, expect, test, vi } from 'vitest'
import * as storage from './local-storage'

const { KEYS } = storage
const stored = new Map<string, string>()
/**
 * While set, the stub throws on every write, as a browser does when its quota is used up.
 */
let full = false

beforeEach(() => {
  // Map and flag are shared by all tests, so both start afresh before each one.
  stored.clear()
  full = false
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    removeItem: (key: string) => stored.delete(key),
    setItem: (key: string, text: string) => {
      if (full) throw new Error('quota')
      stored.set(key, text)
    },
  })
})

test('keeps values under the full key, apart by suffix', () => {
  storage.set(KEYS.recentWorkingDirs, ['a'])
  storage.set(KEYS.recentWorkingDirs, ['b'], 'ws1')
  expect([...stored]).toEqual([
    ['lumet-recent-working-dirs', '["a"]'],
    ['lumet-recent-working-dirs:ws1', '["b"]'],
  ])
  expect(storage.get(KEYS.recentWorkingDirs, [], '')).toEqual(['a'])
  expect(storage.getRaw(KEYS.recentWorkingDirs, 'ws1')).toBe('["b"]')
  storage.setRaw(KEYS.recentWorkingDirs, '["c"]')
  expect(storage.get(KEYS.recentWorkingDirs, [])).toEqual(['c'])
  storage.remove(KEYS.recentWorkingDirs)
  expect(storage.get(KEYS.recentWorkingDirs, null)).toBeNull()
})

test('reads never fail: absent and broken values give the fallback, a stored null stays null', () => {
  stored.set('lumet-theme', '{broken')
  // This is valid JSON, unlike the broken theme, so it counts as a value and not as absent.
  stored.set('lumet-sidebar-width', 'null')
  expect(storage.get(KEYS.theme, 'fallback')).toBe('fallback')
  expect(storage.get(KEYS.sidebarVisible, true)).toBe(true)
  expect(storage.get(KEYS.sidebarWidth, 220)).toBeNull()
})

test('a refused write is told and leaves the earlier value', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  storage.set(KEYS.sidebarWidth, 200)
  full = true
  storage.set(KEYS.sidebarWidth, 300)
  // Exactly once: the first write went through without a warning.
  expect(warn).toHaveBeenCalledExactlyOnceWith(
    '[localStorage] Failed to set sidebar-width:',
    expect.any(Error),
  )
  expect(storage.get(KEYS.sidebarWidth, 0)).toBe(200)
})
