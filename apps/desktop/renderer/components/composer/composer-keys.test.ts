import { expect, test } from 'vitest'
import { findKeyAction, type ComposerKeyContext } from './composer-keys'

const menu = (hasItems: boolean) => ({ isOpen: true, hasItems, close() {} })
const full = menu(true)
const empty = menu(false)

/** A key like "Shift+Tab"; "ime" stands for a running composition. */
function press(keys: string, context: Partial<ComposerKeyContext> = {}) {
  const parts = keys.split('+')
  return findKeyAction(
    {
      key: parts.at(-1)!,
      shiftKey: parts.includes('Shift'),
      metaKey: parts.includes('Cmd'),
      ctrlKey: parts.includes('Ctrl'),
      altKey: parts.includes('Alt'),
      isComposing: parts.includes('ime'),
    },
    { menus: [], sendKey: 'enter', hasOpenOverlay: () => false, ...context },
  )
}

test.each([
  ['Enter', 'send', undefined],
  ['Alt+Enter', 'send', undefined],
  ['Shift+Enter', undefined, undefined],
  ['Cmd+Enter', 'send', 'send'],
  ['Ctrl+Shift+Enter', 'send', 'send'],
  ['ime+Enter', undefined, undefined],
  ['ime+Ctrl+Enter', undefined, undefined],
  ['Shift+Tab', 'next-mode', 'next-mode'],
  ['Ctrl+Shift+Tab', undefined, undefined],
  ['Escape', 'blur', 'blur'],
  ['ime+Escape', undefined, undefined],
])('%s', (keys, withEnter, withCommandEnter) => {
  expect(press(keys)).toBe(withEnter)
  expect(press(keys, { sendKey: 'cmd-enter' })).toBe(withCommandEnter)
})

test('a menu takes the keys that pick from it, and Escape closes it alone', () => {
  expect(press('Enter', { menus: [full] })).toBeUndefined()
  expect(press('Shift+Tab', { menus: [empty, full] })).toBeUndefined()
  expect(press('Enter', { menus: [empty] })).toBe('send')
  expect(press('Escape', { menus: [empty, full] })).toEqual({ close: empty })
})

test('Escape is left to what lies over the page', () => {
  expect(press('Escape', { hasOpenOverlay: () => true })).toBeUndefined()
})
