/*
 * Gives the SQL editor its language and completions. Names of tables and columns are attached to
 * the language's data, so they are offered beside the keywords and do not replace them.
 */
import {
  autocompletion,
  ifNotIn,
  type CompletionContext,
  type CompletionResult,
} from '@codemirror/autocomplete'
import { sql } from '@codemirror/lang-sql'
import type { SchemaNamespace } from '@/lib/warehouse/schema-namespace'
import { findSqlNames, quoteSqlName } from '@/lib/warehouse/sql-names'
import { sqlDialect } from './sql-dialect'

const TYPES = { schema: 'namespace', table: 'type', column: 'property', alias: 'constant' }

function completeNames(schemas: SchemaNamespace) {
  return ({ state, pos, explicit }: CompletionContext): CompletionResult | null => {
    const text = state.doc.toString()
    const { from, isQuoted, names } = findSqlNames(text, pos, schemas)
    // With nothing typed yet, the list opens only on request or right after a dot.
    if (names.length === 0 || (from === pos && !explicit && text[pos - 1] !== '.')) return null
    // While the typed text matches validFor, the editor narrows these options without asking
    // again. Within quotes the label has them too, with inner ones doubled: a"b becomes "a""b".
    return {
      from,
      options: names.map(({ name, kind }) => ({
        label: isQuoted ? `"${name.replaceAll('"', '""')}"` : name,
        apply: isQuoted ? undefined : quoteSqlName(name),
        type: TYPES[kind],
      })),
      validFor: isQuoted ? /^"[^"]*$/ : /^[\p{L}\p{M}\p{N}_$]*$/u,
    }
  }
}

/** The language with its keywords, and the names of the given tables. */
export function sqlWith(schemas?: SchemaNamespace) {
  const names = schemas && ifNotIn(['String', 'LineComment', 'BlockComment'], completeNames(schemas))
  return [
    sql({ dialect: sqlDialect, upperCaseKeywords: true }),
    names ? sqlDialect.language.data.of({ autocomplete: names }) : [],
  ]
}

/** Enter stays a line break until the user has moved in the list. */
export const sqlCompletion = autocompletion({ icons: false, filterStrict: true, selectOnOpen: false })
