import { formatDialect, postgresql } from 'sql-formatter'

/** 'a' and 'b' on two lines are one text, and on one line a mistake. */
const TEXT_OF_LINES = [
  /[Ee]'(?:\\[^]|''|[^'\\])*'(?:\s*\n\s*'(?:\\[^]|''|[^'\\])*')+/,
  /(?:[BbNnXx]|[Uu]&)?'(?:''|[^'])*'(?:\s*\n\s*'(?:''|[^'])*')+/,
].map(({ source }) => ({ regex: source }))

/** N'a', which the formatter takes for a name before a text. */
const NATIONAL_TEXT = { regex: "[Nn]'(?:''|[^'])*'" }

/** Of extensions, mostly those that search texts. What the formatter doesn't know it cuts in two. */
const MORE_OPERATORS = '%% &@ &@* &@~ &^ &^~ === ||| ### ?@> ?<@ ^@> ^<@ <<< >>>'.split(' ')

const { tokenizerOptions } = postgresql
const dialect = {
  ...postgresql,
  tokenizerOptions: {
    ...tokenizerOptions,
    operators: [...(tokenizerOptions.operators ?? []), ...MORE_OPERATORS],
    stringTypes: [...TEXT_OF_LINES, NATIONAL_TEXT, ...tokenizerOptions.stringTypes],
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
