import { formatDialect, postgresql } from 'sql-formatter'

/** 'a' and 'b' on two lines are one text, and on one line a mistake. */
const TEXT_OF_LINES = [
  /[Ee]'(?:\\[^]|''|[^'\\])*'(?:\s*\n\s*'(?:\\[^]|''|[^'\\])*')+/,
  /(?:[BbNnXx]|[Uu]&)?'(?:''|[^'])*'(?:\s*\n\s*'(?:''|[^'])*')+/,
].map(({ source }) => ({ regex: source }))

const { tokenizerOptions } = postgresql
const dialect = {
  ...postgresql,
  tokenizerOptions: {
    ...tokenizerOptions,
    stringTypes: [...TEXT_OF_LINES, ...tokenizerOptions.stringTypes],
  },
}

/** A text that it can't read stays as it is. */
export function formatSql(text: string): string {
  try {
    return formatDialect(text, { dialect, keywordCase: 'upper' })
  } catch {
    return text
  }
}
