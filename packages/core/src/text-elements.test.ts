import { expect, test } from 'vitest'
import {
  byteOffsetToUtf16Index,
  contentBadgesToTextElements,
  textElementsToContentBadges,
  utf16IndexToByteOffset,
  utf8ByteLength,
  type ContentBadge,
} from './text-elements'

test('positions are counted in bytes and in text units', () => {
  expect(['a', 'é', '字', '😀', '\uD83D'].map(utf8ByteLength)).toEqual([1, 2, 3, 4, 3])
  const text = 'é😀x'
  expect([-1, 0, 1, 3, 4, 9].map((index) => utf16IndexToByteOffset(text, index))).toEqual([0, 0, 2, 6, 7, 7])
  expect([-1, 0, 1, 2, 3, 6, 7, 99].map((offset) => byteOffsetToUtf16Index(text, offset))).toEqual([
    0, 0, 1, 1, 3, 3, 4, 4,
  ])
})

test('badges survive the way to the stored elements and back', () => {
  const content = 'é /compact [file:a/b.ts]'
  const badges: ContentBadge[] = [
    { type: 'command', label: 'Compact', rawText: '/compact', start: 2, end: 10, iconDataUrl: 'data:x' },
    { type: 'file', label: 'b.ts', rawText: '[file:a/b.ts]', start: 11, end: 24, filePath: 'a/b.ts' },
  ]
  const elements = contentBadgesToTextElements(content, badges)
  expect(elements.map((element) => element.byte_range)).toEqual([
    { start: 3, end: 11 },
    { start: 12, end: 25 },
  ])
  expect(textElementsToContentBadges(content, elements)).toEqual(badges)
  expect(textElementsToContentBadges(content, [])).toBeUndefined()
  // Elements of other writers may hold no more than their place.
  const bare = { type: 'context' as const, byte_range: { start: 0, end: 2 }, placeholder: '' }
  expect(textElementsToContentBadges(content, [bare])).toEqual([
    { type: 'context', label: 'é', rawText: 'é', start: 0, end: 1 },
  ])
})
