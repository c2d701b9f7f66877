import {
  MULTIPLYING_STARS,
  NEVER_FIRST,
  NEVER_LAST,
  SIGN_STARS,
  arePowersWritten,
  areStarsWritten,
} from '@lumet/core/written-stars'

const WORD = String.raw`[\p{L}\p{N}_]`

/** Emphasis has no blanks right inside its marks: "5 * 3 * 2" has none. */
const EMPHASIZED = String.raw`(?![\s*])(.+?)(?<![\s*])`
const starred = (stars: string, letter = '.') =>
  new RegExp(
    String.raw`(?<!\*)${stars}(?!\*|${NEVER_FIRST})(${letter}+?)(?<!${NEVER_LAST})${stars}(?!\*)`,
    'g',
  )
/** Underscores inside a word are a part of it. */
const underscored = (marks: string) =>
  new RegExp(`(?<!${WORD})${marks}${EMPHASIZED}${marks}(?!${WORD})`, 'gu')

/** Takes Markdown's marks off a text, for a chat that shows them as they are. Code stays as it was written. */
export function markdownToPlainText(markdown: string): string {
  const codes: string[] = []
  const keepCode = (_match: string, code: string) => `\0${codes.push(code) - 1}\0`
  const unless =
    (areWritten: typeof areStarsWritten, stars: string) =>
    (match: string, text: string, place: number, whole: string) => {
      const sign = areWritten(whole[place - 1], match, whole[place + match.length]) ? keepCode('', stars) : ''
      return sign + text + sign
    }
  return (
    markdown
      .replaceAll('\0', '')
      .replace(/```[^\n]*\n([\s\S]*?)```/g, keepCode)
      .replace(/`([^`]+)`/g, keepCode)
      // A sign behind a backslash is text: 5\*3 + 4\*2, \$5.
      .replace(/\\([!-/:-@[\]-`{-~])/g, keepCode)
      .replace(SIGN_STARS, keepCode)
      .replace(MULTIPLYING_STARS, keepCode)
      .replace(/^[-*_]{3,}$/gm, '---')
      .replace(starred(String.raw`\*{3}`), '$1')
      .replace(starred(String.raw`\*{2}`), unless(arePowersWritten, '**'))
      .replace(starred(String.raw`\*`, '[^*]'), unless(areStarsWritten, '*'))
      .replace(underscored('___'), '$1')
      .replace(underscored('__'), '$1')
      .replace(underscored('_'), '$1')
      .replace(/~~(.+?)~~/g, '$1')
      .replace(/^#{1,6}\s+/gm, '')
      .replace(/!\[([^\]]*)\]\([^)]+\)/g, '[$1]')
      .replace(/\[([^\]]+)\]\(([^)]+)\)/g, '$1 ($2)')
      .replace(/^>\s+/gm, '')
      // A plus before a figure is its sign.
      .replace(/^\s*([-*]|\+(?!\s+\p{Sc}?\d))[^\S\n]+/gmu, '- ')
      .replace(/^\s*(\d+)\.[^\S\n]+/gm, '$1. ')
      .replace(/\n{3,}/g, '\n\n')
      .trim()
      .replace(/\0(\d+)\0/g, (_match, index: string) => codes[Number(index)]!)
      .trimEnd()
  )
}
