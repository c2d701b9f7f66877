import { escapePattern } from './escape-pattern'

const MARKS = '[*_~`]*'

/** Signs that look the same and are not: models put a space that breaks no line between 5 and €, keyboards another. */
const LOOK_ALIKE = [' \u00a0\u2009\u202f', '-\u2011\u2212', "'\u2019", '¥￥']
const OTHERS = new RegExp(`[${LOOK_ALIKE.map((signs) => signs.slice(1)).join('')}]`, 'g')
const findAlike = (character: string) => LOOK_ALIKE.find((signs) => signs.includes(character))

/** With one sign for all that look like it, each at its place. */
export const withPlainSigns = (text: string): string =>
  text.replace(OTHERS, (character) => findAlike(character)![0]!)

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
