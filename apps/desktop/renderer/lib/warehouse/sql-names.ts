import type { SchemaNamespace } from './schema-namespace'
import { hideTexts } from './sql-texts'

export interface SqlNames {
  /** Where the name begins that is being typed. */
  from: number
  isQuoted: boolean
  names: { name: string; kind: 'schema' | 'table' | 'column' | 'alias' }[]
}

/** Without quotes, these are no tables: `order` is a mistake, and `user` the name of who asks. */
const RESERVED = new Set(
  (
    'all analyse analyze and any array as asc asymmetric authorization binary both case cast check collate collation' +
    ' column concurrently constraint create cross current_catalog current_date current_role current_schema' +
    ' current_time current_timestamp current_user default deferrable desc distinct do else end except false fetch for' +
    ' foreign freeze from full grant group having ilike in initially inner intersect into is isnull join lateral' +
    ' leading left like limit localtime localtimestamp natural not notnull null offset on only or order outer overlaps' +
    ' placing primary references returning right select session_user similar some symmetric system_user table' +
    ' tablesample then to trailing true union unique user using variadic verbose when where window with'
  ).split(' '),
)

const NAME = String.raw`(?:"(?:[^"]|"")+"|[\p{L}_][\p{L}\p{M}\p{N}_$]*)`
/** No word such as `from`, which may stand right behind a column, where an alias could. */
const FREE_NAME = String.raw`(?!(?:${[...RESERVED].join('|')})(?![\p{L}\p{M}\p{N}_$]))${NAME}`
const PATH = String.raw`${FREE_NAME}(?:\.${NAME}|\s*\.\s*${FREE_NAME})*`
/** The finished parts of a name, and the one at which somebody types. */
const TYPED = new RegExp(String.raw`((?:${NAME}\.)*)([\p{L}_][\p{L}\p{M}\p{N}_$]*)?$`, 'u')
const TYPED_IN_QUOTES = new RegExp(String.raw`((?:${NAME}\.)*)("[^"]*)$`, 'u')
const USED_TABLE = new RegExp(
  String.raw`(?:\b(?:from|join)\b|,)\s*(${PATH})(?:\s+(?:as\s+)?(${FREE_NAME}))?`,
  'giu',
)
const TABLE_PLACE = /(?:\b(?:from|join)|,)\s*$/i

const bare = (name: string) =>
  name.startsWith('"') ? name.slice(1, -1).replaceAll('""', '"') : name.toLowerCase()
const splitPath = (path: string) => (path.match(new RegExp(NAME, 'gu')) ?? []).map(bare)

/** The statement around a place, and the place in it. */
function cutStatement(text: string, place: number): [string, number] {
  const start = text.lastIndexOf(';', place - 1) + 1
  const end = text.indexOf(';', place)
  return [text.slice(start, end < 0 ? undefined : end), place - start]
}

/** The brackets around a place: what is named in them can't be used outside. */
function findBrackets(text: string, place: number): [start: number, end: number] {
  let [depth, start, end] = [0, place - 1, place]
  for (; start >= 0 && depth <= 0; start--) depth += text[start] === '(' ? 1 : text[start] === ')' ? -1 : 0
  for (depth = 0; end < text.length && depth <= 0; end++)
    depth += text[end] === ')' ? 1 : text[end] === '(' ? -1 : 0
  return [start + 1, end]
}

/** The tables that can be used at a place, by their names there; the nearest brackets win. */
function findUsedTables(text: string, place: number): Map<string, string[]> {
  const [statement, at] = cutStatement(text, place)
  const found = [...statement.matchAll(USED_TABLE)].flatMap((match) => {
    const [start, end] = findBrackets(statement, match.index)
    if (at < start || at > end) return []
    const path = splitPath(match[1]!)
    const alias = match[2] ? bare(match[2]) : path.at(-1)!
    return [{ alias, path, width: end - start }]
  })
  return new Map(found.sort((a, b) => b.width - a.width).map(({ alias, path }) => [alias, path]))
}

function findColumns({ schemas, searchPath }: SchemaNamespace, path: string[]): string[] | undefined {
  const [table = '', schema] = path.toReversed()
  const places = schema === undefined ? [...searchPath, ...Object.keys(schemas)] : [schema]
  return places.map((name) => schemas[name]?.[table]).find(Boolean)
}

/** What can stand at a place of a query: schemas, their tables, the tables' columns, and the names given to tables. */
export function findSqlNames(sql: string, place: number, database: SchemaNamespace): SqlNames {
  const { schemas, searchPath } = database
  const text = hideTexts(sql)
  const textBefore = text.slice(0, place)
  const isQuoteOpen = textBefore.split('"').length % 2 === 0
  const [, before = '', part = ''] = (isQuoteOpen ? TYPED_IN_QUOTES : TYPED).exec(textBefore)!
  const parents = splitPath(before)
  const used = findUsedTables(text.slice(0, place - part.length) + text.slice(place), place - part.length)
  const result = { from: place - part.length, isQuoted: part.startsWith('"') }
  const named = (names: string[] | undefined, kind: SqlNames['names'][number]['kind']) =>
    (names ?? []).map((name) => ({ name, kind }))

  if (parents.length === 0) {
    const aliases = [...used].filter(([, path]) => findColumns(database, path)).map(([alias]) => alias)
    const places = TABLE_PLACE.test(text.slice(0, result.from)) ? searchPath : []
    const tables = new Set(places.flatMap((name) => Object.keys(schemas[name] ?? {})))
    for (const alias of aliases) tables.delete(alias)
    return {
      ...result,
      names: [
        ...named(aliases, 'alias'),
        ...named([...tables], 'table'),
        ...named(Object.keys(schemas), 'schema'),
      ],
    }
  }
  const [first = ''] = parents
  const columns = findColumns(database, parents.length === 1 ? (used.get(first) ?? []) : parents)
  const tables = parents.length === 1 ? schemas[first] : undefined
  return { ...result, names: [...named(columns, 'column'), ...named(tables && Object.keys(tables), 'table')] }
}

/** As a query has to write it. */
export function quoteSqlName(name: string): string {
  const isPlain = !RESERVED.has(name) && /^[\p{Ll}\p{Lo}_][\p{Ll}\p{Lo}\p{M}\p{N}_$]*$/u.test(name)
  return isPlain ? name : `"${name.replaceAll('"', '""')}"`
}
