import { escapePattern } from './escape-pattern'
import { findAlike, JOINED_LETTERS, LEFT_OUT } from './plain-signs'

const IN_WORD = `${LEFT_OUT.source}*`
const MARKS = `(?:[*_~\`]|${LEFT_OUT.source})*`

/**
 * A regular expression, of this language or of ripgrep, that finds a text in Markdown as it is read there: what is shown as
 * "结论：华东" is written "**结论：**华东". `write` gives each character as the searched text has it.
 */
export function readTextPattern(text: string, write = (character: string) => character): string {
  const readSign = (character: string) => {
    const alike = [...(findAlike(character) ?? character)].map((each) => escapePattern(write(each)))
    return alike.length > 1 ? `(?:${alike.join('|')})` : alike[0]!
  }
  let before = ''
  let pattern = ''
  for (const part of text.replace(LEFT_OUT, '').match(/ss|oe|ae|[^]/giu) ?? []) {
    const joined = JOINED_LETTERS.find((forms) => forms.some((form) => form === part.toLowerCase()))
    const signs = joined ? [...joined[1]] : [part]
    const isInWord = /^\w\w$/.test(before + signs[0]!)
    // Two things that take the same marks would try every way to share a long row of them.
    const isMark = /[*_~`]/.test(part)
    const written = signs.map(readSign).join(IN_WORD)
    if (before !== '' && !isMark) pattern += isInWord ? IN_WORD : MARKS
    pattern += joined ? `(?:${joined[0]}|${written})` : written
    before = signs.at(-1)!
  }
  return pattern
}
