import { PostgreSQL, SQLDialect } from '@codemirror/lang-sql'

const FUNCTIONS =
  'abs avg ceil ceiling char_length coalesce count exp extract floor greatest lag lead least length ln lower max min nullif overlay position power rank row_number sqrt substring sum trim upper'

/** The server knows these words, too, but in a query they nearly always name a column. */
const NAMES =
  'category code data day id key label level month name nothing number size source state status title type user value year'

const others = new Set(`${FUNCTIONS} ${NAMES}`.split(' '))

/** PostgreSQL with functions and names told from its keywords, as wherever SQL is only shown. */
export const sqlDialect = SQLDialect.define({
  ...PostgreSQL.spec,
  keywords: PostgreSQL.spec.keywords
    ?.split(' ')
    .filter((word) => !others.has(word))
    .join(' '),
  builtin: FUNCTIONS,
})
