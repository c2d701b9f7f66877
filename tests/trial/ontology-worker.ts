/*
 * Scripts a model's side of two jobs on a shop database: writing semantic models as YAML, and
 * building an ontology graph. The beginning of the user's last message chooses `GENERATE` or
 * `BUILD`, and `playSteps` picks the step by how many answers with tool calls have followed it.
 * Both jobs load their tools first, then query the columns of the tables. Later steps read that
 * query's result again from the tool results, so no state is kept between requests.
 */
import type { ChatRequest, ScriptedAnswer } from '../model-endpoint/model-endpoint'
import { call, load, playSteps, type Step, type Task } from './agent-steps'
import { DOMAINS, domainOf, findJoins, writeModels, type ColumnRow } from './shop-models'

/**
 * Gives one row for each column, with the aliases that `ColumnRow` is read by. Only ordinary
 * tables count, without system or dropped columns, and the sorting keeps a table's columns
 * together in their own order. The condition goes in as it stands, so names in it must already be
 * quoted.
 */
const COLUMNS = (condition: string) => `SELECT c.relname AS table, a.attname AS column,
  format_type(a.atttypid, a.atttypmod) AS type, obj_description(c.oid, 'pg_class') AS comment
FROM pg_class c JOIN pg_namespace n ON n.oid = c.relnamespace JOIN pg_attribute a ON a.attrelid = c.oid
WHERE c.relkind = 'r' AND a.attnum > 0 AND NOT a.attisdropped AND ${condition}
ORDER BY 1, a.attnum LIMIT 10000`

/**
 * Doubles single quotes, as SQL wants: `O'Neil` becomes `'O''Neil'`.
 */
const literal = (text: string) => `'${text.replaceAll("'", "''")}'`

/** Everything goes to the database that the instructions name. */
function tavrel(said: string) {
  // The name is written as a JSON string, so the pattern passes over escaped quotes and
  // `JSON.parse` undoes them: `"a\"b"` gives `a"b`. Without a name no `database` argument is sent.
  const named = /database=("(?:[^"\\]|\\.)*")/.exec(said)?.[1]
  const target = named ? { database: JSON.parse(named) as string } : {}
  return (tool: string, args: Record<string, unknown> = {}): [string, Record<string, unknown>] => [
    `mcp__tavrel__${tool}`,
    { ...args, ...target },
  ]
}

/** The flow that the instructions name stands in a skill's folder, which the system prompt tells. */
function readFlow(said: string, name: string): [string, Record<string, unknown>][] {
  // Gives a list so that callers can spread it: it is empty when the prompt doesn't name the
  // skill, and the step then only loads its tools.
  const folder = /^- tavrel-ontology \((.+?)\): /m.exec(said)?.[1]
  return folder ? [['read_file', { path: `${folder}/prompts/${name}.md` }]] : []
}

/**
 * Takes the first result that begins with a list of objects, so the columns query must come before
 * any other tool that answers with one. What follows the last `]` is cut off, and with no such
 * result the list is empty.
 */
function readColumns(results: string[]): ColumnRow[] {
  const found = results.find((result) => result.trimStart().startsWith('[{')) ?? '[]'
  return JSON.parse(found.slice(0, found.lastIndexOf(']') + 1)) as ColumnRow[]
}

const GENERATE: Step[] = [
  (said) =>
    call(
      'I read how models are written, and load what I need to read the tables. ',
      ...readFlow(said, 'generate_yaml'),
      load('execute_select_sql'),
    ),
  (said) => {
    // `Selected tables (2): public.orders, public.products` becomes `'public.orders',
    // 'public.products'`, which fits the condition below because that joins schema and table with
    // a dot.
    const chosen = /^Selected tables \(\d+\): (.+)$/m.exec(said)?.[1]?.split(', ') ?? []
    const names = chosen.map(literal).join(', ')
    const query = COLUMNS(`n.nspname || '.' || c.relname IN (${names})`)
    return call('Now their columns and comments. ', tavrel(said)('execute_select_sql', { query }))
  },
  (said, results) => {
    const folder = /^Write YAML files to (.+)\/<domain>\.yaml$/m.exec(said)?.[1] ?? '.'
    // All files are written in one answer, since each answer with tool calls moves the task on by
    // one step, however many calls it holds.
    const files = writeModels(readColumns(results)).map(
      ({ name, text }): [string, Record<string, unknown>] => [
        'write_file',
        { path: `${folder}/${name}.yaml`, content: text },
      ],
    )
    return call('I group the tables by domain, and write one model for each. ', ...files)
  },
  (_said, results) => ({
    text: `The models of ${new Set(readColumns(results).map(({ table }) => table)).size} tables are written.`,
  }),
]

/**
 * `column` is a pair of table and column name. `as const` keeps it a tuple, so that it can be
 * taken apart by position below.
 */
const CONCEPTS = [
  { name: 'Valid order', description: 'An order that was not returned', column: ['orders', 'status'] },
  { name: 'Buyer', description: 'A customer with at least one order', column: ['orders', 'customer_id'] },
  { name: 'City', description: 'Where a customer lives', column: ['customers', 'city'] },
  { name: 'Category', description: 'The kind of a product', column: ['products', 'category'] },
] as const

const BUILD: Step[] = [
  (said) =>
    call(
      'I read how the graph is built, and load the tools for it. ',
      ...readFlow(said, 'build_ontology'),
      load('execute_select_sql', 'batch_write_table_nodes', 'batch_write_concepts'),
      load('batch_write_concept_mappings', 'batch_write_join_edges', 'batch_write_metric_nodes'),
      load('write_join_hint', 'write_business_logic', 'recalculate_ontorank'),
      load('get_ontology_stats'),
    ),
  (said) => {
    const query = COLUMNS("n.nspname = 'public'")
    return call('First all tables with their columns. ', tavrel(said)('execute_select_sql', { query }))
  },
  (said, results) => {
    // The rows are one per column, so the set leaves each table once, in the order of the query.
    const tables = [...new Set(readColumns(results).map(({ table }) => table))]
    const items = tables.map((name) => ({
      table_name: name,
      schema: 'public',
      domain: domainOf(name).name,
      ap_layer: 'DWD',
    }))
    return call(
      `There are ${tables.length}. I write them into the graph. `,
      tavrel(said)('batch_write_table_nodes', { items }),
    )
  },
  (said, results) => {
    const to = tavrel(said)
    const tables = new Set(readColumns(results).map(({ table }) => table))
    // A concept whose table wasn't found is left out. The concepts and their mappings are both
    // made from this list, so no mapping names a concept that isn't written.
    const concepts = CONCEPTS.filter(({ column: [table] }) => tables.has(table))
    // The columns of a metric are searched for in its expression: `sum(quantity * price)` on
    // `order_items` would give `order_items.quantity` and `order_items.price`. A column with
    // another name needs a wider pattern here.
    const metrics = DOMAINS.flatMap(({ name: domain, metrics: own = [] }) =>
      own.map(({ name, description, expr, table }) => ({
        name,
        business_desc: description,
        sql_expression: expr,
        domain,
        columns: [...expr.matchAll(/quantity|price/g)].map(([column]) => `${table}.${column}`),
      })),
    )
    return call(
      'Now what they mean, and how they join. ',
      to('batch_write_concepts', {
        items: concepts.map(({ name, description, column: [table] }) => ({
          name,
          description,
          domain: domainOf(table).name,
        })),
      }),
      to('batch_write_concept_mappings', {
        items: concepts.map(({ name, column: [table_name, column_name] }) => ({
          table_name,
          column_name,
          concept_name: name,
        })),
      }),
      to('batch_write_join_edges', { items: findJoins(readColumns(results)) }),
      to('batch_write_metric_nodes', { items: metrics }),
      to('write_join_hint', {
        left_table: 'orders',
        right_table: 'order_items',
        description: 'One order has several items: count orders before you join them.',
      }),
      to('write_business_logic', {
        name: 'Without returns',
        description: 'Revenue leaves returned orders out',
        sql_fragment: "status <> 'returned'",
        tables: ['orders'],
      }),
    )
  },
  (said) => {
    // Ranks come in a step of their own, after the results of all the writes. The statistics are
    // asked for last because the closing message quotes the last result.
    const to = tavrel(said)
    return call('At last the ranks. ', to('recalculate_ontorank'), to('get_ontology_stats'))
  },
  (_said, results) => ({ text: `The ontology is built: ${results.at(-1)}` }),
]

/**
 * The patterns are anchored, so a message that merely mentions such a job starts nothing. The
 * second wording of `BUILD`, about tables not yet handled, runs the whole job from its first step.
 */
const TASKS: Task[] = [
  [/^Generate semantic-model YAML files\./, GENERATE],
  [/^Build the ontology graph\.|^你在构建 Ontology 时还有一些表未处理/, BUILD],
]

/** Plays the agent that describes and builds the semantic layer, with the real tools. Nothing for any other wish. */
export const workOnOntology = (request: ChatRequest): ScriptedAnswer | undefined => playSteps(request, TASKS)
