/*
 * Checks which hover classes get a twin for the open state: text and background colours do,
 * `underline` does not, and other variants in the same chain stay where they are.
 */
import { expect, test } from 'vitest'
import { mirrorHoverToOpen } from './mirror-hover'

test.each([
  ['hover:text-foreground', 'data-[state=open]:text-foreground hover:text-foreground'],
  ['hover:underline', 'hover:underline'],
  ['dark:hover:focus:bg-muted', 'dark:data-[state=open]:focus:bg-muted dark:hover:focus:bg-muted'],
  // What the caller says of the open state himself holds.
  ['hover:bg-muted data-[state=open]:bg-accent', 'hover:bg-muted data-[state=open]:bg-accent'],
  ['', ''],
  [undefined, undefined],
])('%s becomes %s', (classes, mirrored) => {
  expect(mirrorHoverToOpen(classes)).toBe(mirrored)
})
