import { withPlainSigns } from '@lumet/core/plain-signs'

/** They take no room, such as the soft hyphens of a book. */
const UNSEEN = /[\u00ad\u200b-\u200f\u2060\ufeff]/g
const NOT_PLAIN = /[\u00a0\u00ad\u2009\u200b-\u200f\u2011\u202f\u2060\u2212\ufeff]/g

const toPlain = (text: string) => withPlainSigns(text.replace(UNSEEN, ''))

/**
 * The passage of a file that looks like the text and is not: models write a plain blank for one that breaks no line. It is
 * given as JSON that names such signs.
 */
export function findAlike(text: string, file: string): string | undefined {
  const wanted = toPlain(text)
  const start = wanted ? toPlain(file).indexOf(wanted) : -1
  if (start < 0) return undefined
  const toFile = (place: number) => {
    for (const { index } of file.matchAll(UNSEEN)) {
      if (index > place) break
      place++
    }
    return place
  }
  const passage = file.slice(toFile(start), toFile(start + wanted.length - 1) + 1)
  return JSON.stringify(passage).replace(
    NOT_PLAIN,
    (sign) => `\\u${sign.charCodeAt(0).toString(16).padStart(4, '0')}`,
  )
}
