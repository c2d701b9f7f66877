import { escapePattern } from '@lumet/core/escape-pattern'

const WORD = '[A-Za-z0-9_]'

/** Tells whether a text has one of the words in it. Words in scripts without spaces match anywhere. */
export function matchKeywords(keywords: string[] = []): (text: string) => boolean {
  const patterns = keywords
    .filter((keyword) => keyword !== '')
    .map((keyword) => keyword.normalize('NFC'))
    .map((keyword) => {
      const literal = escapePattern(keyword)
      const before = /^\w/.test(keyword) ? `(?<!${WORD})` : ''
      const after = /\w$/.test(keyword) ? `(?!${WORD})` : ''
      return new RegExp(`${before}${literal}${after}`, 'i')
    })
  return (text) => patterns.some((pattern) => pattern.test(text.normalize('NFC')))
}
