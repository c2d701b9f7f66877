import { escapePattern } from './escape-pattern'
import { findAlike } from './plain-signs'

const MARKS = '[*_~`]*'

/**
 * A regular expression, of this language or of ripgrep, that finds a text in Markdown as it is read there: what is shown as
 * "结论：华东" is written "**结论：**华东". `write` gives each character as the searched text has it.
 */
export function readTextPattern(text: string, write = (character: string) => character): string {
  let before = ''
  let pattern = ''
  for (const character of text) {
    const isInWord = before === '' || /^\w\w$/.test(before + character)
    // Two things that take the same marks would try every way to share a long row of them.
    const isMark = /[*_~`]/.test(character)
    const alike = findAlike(character)
    pattern += (isInWord || isMark ? '' : MARKS) + (alike ? `[${alike}]` : escapePattern(write(character)))
    before = character
  }
  return pattern
}
