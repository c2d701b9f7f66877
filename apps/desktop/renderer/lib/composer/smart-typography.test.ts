/*
 * Runs the replacement on texts with a marked caret and marks the caret again in the result, so
 * each row checks text and position together. Rows that stay the same show what blocks a
 * replacement: a newline, a caret at the start or code still open.
 */
import { expect, test } from 'vitest'
import { applySmartTypography } from './smart-typography'

/** "|" marks the caret. */
function apply(marked: string): string {
  const { text, cursor } = applySmartTypography(marked.replace('|', ''), marked.indexOf('|'))
  return `${text.slice(0, cursor)}|${text.slice(cursor)}`
}

test.each([
  ['hello -> |', 'hello → |'],
  ['a <=> |b', 'a ⇔ |b'],
  ['<-> |', '↔ |'],
  ['.... |', '.… |'],
  ['a -> b -> |', 'a -> b → |'],
  ['!== |', '!== |'],
  ['->\n|', '->\n|'],
  ['|-> ', '|-> '],
  ['`x -> |', '`x -> |'],
  ['`x` -> |', '`x` → |'],
  ['```\nx -> |', '```\nx -> |'],
  ['```\nx\n``` -> |', '```\nx\n``` → |'],
])('%j becomes %j', (typed, result) => expect(apply(typed)).toBe(result))
