/*
 * Checks small helpers for display names, file paths and shared references, each by its plain
 * result.
 */
import { formatFilePath } from '@lumet/ui/lib/file-kinds'
import { createRef } from 'react'
import { expect, test } from 'vitest'
import { mergeRefs } from './merge-refs'
import { getProviderDisplayName } from './provider-display'

// `toString` exists on every ordinary object, so this row makes sure that an inherited member
// isn't taken for a provider.
test.each([
  [getProviderDisplayName, 'orvan', 'Orvan Code'],
  [getProviderDisplayName, 'toString', 'toString'],
  [formatFilePath, '/Users/ann/notes/a.md', '~/notes/a.md'],
  [formatFilePath, '/Users/ann/', '/Users/ann/'],
  [formatFilePath, '/home/ann/a.txt', '/home/ann/a.txt'],
])('%o of %s', (name, value, text) => expect(name(value)).toBe(text))

test('all who want to hold an element get it', () => {
  const held: unknown[] = []
  const ref = createRef<string>()
  const merged = mergeRefs<string>((element) => void held.push(element), undefined, ref)
  merged('a')
  expect([held, ref.current]).toEqual([['a'], 'a'])
})
