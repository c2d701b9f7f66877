import { TEXTS_AND_COMMENTS } from './sql-texts'

/**
 * The signs in a statement's own words that Chinese keyboards give in place of those of SQL. They look alike, and the
 * database takes them for parts of names: its error points elsewhere.
 */
export function findWideMarks(sql: string): string {
  const marks = sql.replace(TEXTS_AND_COMMENTS, ' ').match(/[，；（）“”‘’＝＜＞＊。、：]/g)
  return [...new Set(marks)].join(' ')
}
