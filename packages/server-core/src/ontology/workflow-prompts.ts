/*
 * Composes the instructions with which an agent session builds the ontology graph or writes
 * semantic-model YAML files. Both composers collect lines, join them with line breaks into the
 * extra system prompt and pair that with a short message. Names of databases and tables go through
 * a quoting helper on their way in. The build prompt is text alone, while the YAML prompt may
 * first write the user's typed knowledge to disk, so it needs a workspace and is asynchronous.
 */
import type { OntologyWorkflowArgs } from '@lumet/shared/protocol/contracts/ontology'
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { checkFolderName, resolveYamlDir } from './yaml-folder'

/** What a session is told to do. */
export interface WorkflowPrompt {
  message: string
  extraSystemPrompt?: string
}

/** Names come from databases and from the user; none may read like a part of the instructions. */
const quote = (name: string) => JSON.stringify(name)

/**
 * Quotes only where a name could blur into its surroundings: public.orders stays bare, while a
 * name with a space, comma, quote, backtick or backslash becomes a JSON string. The comma counts
 * because table names are joined with commas.
 */
const plainly = (name: string) => (/[\s,"'`\\]/.test(name) ? quote(name) : name)

/**
 * The database is quoted even when its name is plain, since the agent is to copy it as a string
 * argument: shop gives database="shop". The other two parameters go in as they are, so callers
 * pass fixed phrases, not names.
 */
function databaseDirective(database: string, tools: string, danger: string): string {
  const argument = `database=${quote(database)}`
  return (
    `CRITICAL: Pass ${argument} as an argument on EVERY tavrel MCP tool call (${tools}). ` +
    `Without it, ${danger} silently run against the data source's default database, which may be another one.`
  )
}

/** The agent loads these before it builds. */
const BUILD_TOOLS = [
  'write_join_hint',
  'write_snippet',
  'batch_write_table_nodes',
  'batch_write_concepts',
  'batch_write_concept_mappings',
  'batch_write_metric_nodes',
  'batch_write_join_edges',
  'batch_write_business_logic',
  'batch_write_table_profiles',
  'batch_write_column_profiles',
  'recalculate_ontorank',
  'get_ontology_stats',
  'list_all_concepts',
]

export function composeBuildPrompt({ database = '' }: OntologyWorkflowArgs): WorkflowPrompt {
  // Without a database, the entries that depend on it are empty strings, which filter(Boolean)
  // drops before the join, so no blank lines are left.
  const lines = [
    '扫描数据库中的所有表,构建完整的 ontology 图谱。',
    '包括 semantic views 中已注册的表和未注册的表,全部构建。',
    database && `目标数据库: ${plainly(database)}`,
    '---',
    'Use the tavrel-ontology skill to build the ontology graph (Builder mode).',
    "Follow the build flow described in the skill's prompts/build_ontology.md.",
    database &&
      databaseDirective(
        database,
        'execute_select_sql, write_table_node, batch writes, etc.',
        'queries and graph writes',
      ),
    `Load what you don't have yet with one call of tool_search: select:${BUILD_TOOLS.join(',')}`,
    'Scan ALL tables in the database, extract business concepts, write nodes to the AGE graph, then recalculate OntoRank and get stats.',
  ]
  return { message: 'Build the ontology graph.', extraSystemPrompt: lines.filter(Boolean).join('\n') }
}

/** Where the agent reads what the user knows of the business; typed text goes into a file of its own. */
async function listKnowledgeFiles(
  workspaceId: string,
  { database, businessContext = '', businessContextFiles = [] }: OntologyWorkflowArgs,
): Promise<string[]> {
  const text = businessContext.trim()
  // Text of nothing but spaces counts as none: no folder is made and no file written.
  if (!text) return businessContextFiles
  const folder = resolveYamlDir(workspaceId, database)
  await mkdir(folder, { recursive: true })
  const file = join(folder, 'business_context.md')
  // One file per folder: text typed for a later run on the same database replaces that of the
  // earlier one.
  await writeFile(file, text)
  return [file, ...businessContextFiles]
}

export async function composeYamlPrompt(
  workspaceId: string,
  args: OntologyWorkflowArgs,
): Promise<WorkflowPrompt> {
  const { tables = [], host = 'default', database = 'default' } = args
  // Thrown before anything is written, as is the error of checkFolderName below.
  if (tables.length === 0) throw new Error('No tables selected')
  // A host or database that can't be a folder name throws here, so the path in the prompt stays
  // two levels deep: without either it is default/default.
  const place = [host, database].map(checkFolderName).join('/')
  // Schema and table are joined before quoting, so a table "my orders" in public appears as
  // "public.my orders", one string and not two.
  const names = tables.map(({ schemaname, tablename }) => plainly(`${schemaname}.${tablename}`))
  const withDatabase = `(always with database=${quote(database)})`
  const lines = [
    'Use the tavrel-ontology skill to generate semantic-model YAML files.',
    "Follow the flow described in the skill's prompts/generate_yaml.md.",
    `Selected tables (${tables.length}): ${names.join(', ')}`,
    `Database: ${place}`,
    databaseDirective(database, 'execute_select_sql, describe_table, etc.', 'queries'),
    `Write YAML files to ~/.orvan/ontology/${place}/<domain>.yaml`,
    'For each table:',
    `1) Read columns + comments via execute_select_sql ${withDatabase}`,
    '2) Classify business_domain + ap_layer',
    `3) Detect enum columns via pg_stats (n_distinct < 20) and collect their sample_values via SELECT DISTINCT ${withDatabase}`,
    '4) Define synonyms, metrics, dimensions/facts classification',
    '5) Group by domain, write YAML files with is_enum + sample_values',
    'Do NOT sync — sync is a separate step.',
  ]
  // Left until the arguments have passed their checks, because this may write a file.
  const files = await listKnowledgeFiles(workspaceId, args)
  if (files.length > 0) {
    // Each path gets a line of its own, so a line break is what could split it, and such a path is
    // quoted.
    lines.push(
      '## Ontology Business Knowledge',
      'Read the following business knowledge file(s) before generating YAML. Use them for business_domain, synonyms, metrics sql_expression, ai_hints, filters, dimension descriptions, sample_values and enum column values. Where they differ from table COMMENTs, the user’s knowledge wins.',
      ...files.map((file) => `- ${/[\r\n]/.test(file) ? quote(file) : file}`),
    )
  }
  return { message: 'Generate semantic-model YAML files.', extraSystemPrompt: lines.join('\n') }
}
