/*
 * Checks findKeyAction without a page, as a plain function from a key and its context to an
 * action. press() builds both: the key from a text such as "Ctrl+Shift+Enter", the context from
 * defaults that a test can override, with Enter to send, no menu and nothing open over the page.
 */
import { expect, test } from 'vitest'
import { findKeyAction, type ComposerKeyContext } from './composer-keys'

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
    { sendKey: 'enter', hasOpenOverlay: () => false, ...context },
  )
}

// A row holds the keys, the action when Enter sends, and the action when it takes Cmd or Ctrl as
// well.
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
  const [full, empty] = [{ hasItems: true }, { hasItems: false }]
  expect(press('Enter', { menu: full })).toBeUndefined()
  expect(press('Shift+Tab', { menu: full })).toBeUndefined()
  // A menu with nothing to pick leaves Enter to the message, yet Escape still closes it.
  expect(press('Enter', { menu: empty })).toBe('send')
  expect(press('Escape', { menu: empty })).toBe('close-menu')
})

test('Escape is left to what lies over the page', () => {
  expect(press('Escape', { hasOpenOverlay: () => true })).toBeUndefined()
})
