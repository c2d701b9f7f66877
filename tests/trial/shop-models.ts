export interface ColumnRow {
  table: string
  column: string
  type: string
  comment: string | null
}

interface Domain {
  name: string
  description: string
  tables: string[]
  metrics?: { name: string; description: string; expr: string; table: string }[]
}

/** What the scripted model knows of the shop. Tables that it has never heard of come into a domain of their own. */
export const DOMAINS: Domain[] = [
  {
    name: 'Sales',
    description: 'Orders and what they hold',
    tables: ['orders', 'order_items'],
    metrics: [
      {
        name: 'Revenue',
        description: 'What customers paid, without returned orders',
        expr: 'sum(quantity * price)',
        table: 'order_items',
      },
      { name: 'Order count', description: 'How many orders there are', expr: 'count(*)', table: 'orders' },
    ],
  },
  { name: 'Customers', description: 'Who buys', tables: ['customers'] },
  { name: 'Products', description: 'What is sold', tables: ['products'] },
]

const OTHER: Domain = { name: 'Other', description: 'Tables that belong to nothing else', tables: [] }

export const domainOf = (table: string) => DOMAINS.find(({ tables }) => tables.includes(table)) ?? OTHER

/** `customer_id` leads to the table `customers`. */
export function findJoins(columns: ColumnRow[]) {
  const tables = new Set(columns.map(({ table }) => table))
  return columns.flatMap(({ table, column }) => {
    const target = `${/^(\w+)_id$/.exec(column)?.[1]}s`
    return tables.has(target)
      ? [{ left_table: table, left_column: column, right_table: target, right_column: 'id' }]
      : []
  })
}

const entry = (fields: Record<string, unknown>) => `      - ${JSON.stringify(fields)}`

function describeTable(table: string, columns: ColumnRow[]): string {
  const own = columns.filter((column) => column.table === table)
  const isKey = ({ column }: ColumnRow) => column === 'id'
  const isFact = ({ column, type }: ColumnRow) => /numeric|integer/.test(type) && !/(^|_)id$/.test(column)
  const list = (name: string, found: ColumnRow[], more: (row: ColumnRow) => object = () => ({})) =>
    found.length > 0
      ? [`    ${name}:`, ...found.map((row) => entry({ name: row.column, expr: row.column, ...more(row) }))]
      : []
  return [
    `  - name: ${table}`,
    `    description: ${JSON.stringify(own[0]?.comment ?? table)}`,
    `    business_domain: ${domainOf(table).name}`,
    '    ap_layer: DWD',
    `    base_table: { schema: public, table: ${table} }`,
    ...list('primary_key', own.filter(isKey)),
    ...list(
      'dimensions',
      own.filter((row) => !isKey(row) && !isFact(row)),
      ({ type }) => (/timestamp|date/.test(type) ? { is_time: true } : {}),
    ),
    ...list('facts', own.filter(isFact)),
    ...(domainOf(table).metrics?.some((metric) => metric.table === table) ? ['    metrics:'] : []),
    ...(domainOf(table).metrics ?? [])
      .filter((metric) => metric.table === table)
      .map(({ name, description, expr }) => entry({ name, description, expr, metric_type: 'simple' })),
  ].join('\n')
}

/** The semantic models of the tables to which the columns belong, by domain. */
export function writeModels(columns: ColumnRow[]): { name: string; text: string }[] {
  const tables = [...new Set(columns.map(({ table }) => table))]
  const domains = [...new Set(tables.map(domainOf))]
  return domains.map(({ name, description }) => {
    const own = tables.filter((table) => domainOf(table).name === name)
    const joins = findJoins(columns).filter(({ left_table }) => own.includes(left_table))
    const relationships = joins.map(({ left_table, left_column, right_table, right_column }) =>
      [
        `  - name: ${left_table} to ${right_table}`,
        `    left_table: ${left_table}`,
        `    right_table: ${right_table}`,
        '    relationship_columns:',
        `      - { left_column: ${left_column}, right_column: ${right_column} }`,
      ].join('\n'),
    )
    const lines = [
      `name: ${name}`,
      `description: ${description}`,
      'tables:',
      ...own.map((table) => describeTable(table, columns)),
    ]
    if (relationships.length > 0) lines.push('relationships:', ...relationships)
    return { name, text: `${lines.join('\n')}\n` }
  })
}
