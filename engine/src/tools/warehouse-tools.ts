// What only the tools of the warehouse's server have: a call is about one of the user's data sources.

import { SERVER_MARK } from '@lumet/shared/mcp/tool-pool'
import { refuseUnknownArguments } from '@lumet/shared/utils/given-arguments'
import { expandPath } from '@lumet/shared/utils/paths'
import type { Tool as McpToolDefinition } from '@modelcontextprotocol/sdk/types.js'
import { existsSync } from 'node:fs'
import type { EngineSession } from '../sessions/session'
import { asRecord } from '../settings/settings-file'
import type { Tool, ToolArguments } from './tool'

/** In `_meta`, where the warehouse's server says which database of each data source is asked when a call names none. */
const USUAL_DATABASE = 'lumet/database'
/** And what the user calls the data sources. */
const SOURCE_NAME = 'lumet/source'

/** As the app and the settings call its server. */
const SERVER_NAME = 'tavrel'

/** Its server is told with each call what it needs to know, and remembers nothing of a session. */
export const isOfWarehouse = ({ _meta }: McpToolDefinition): boolean => _meta?.[USUAL_DATABASE] !== undefined

const tellOfSource = (definition: McpToolDefinition, key: string, { data_source_id: id }: ToolArguments) =>
  asRecord(definition._meta?.[key])[String(id)]

/**
 * The warehouse's tools ask which data source they shall use; the session knows. Its database is that of its own one: on
 * the same server, another data source would give its figures for those of its own.
 */
export function withDataSource(
  serverName: string,
  definition: McpToolDefinition,
  args: ToolArguments,
  session: EngineSession,
): ToolArguments {
  // Other services have data sources and databases, too, and theirs are meant there.
  if (serverName !== SERVER_NAME) return args
  const known = Object.keys(asRecord(definition.inputSchema.properties))
  const { dataSourceId, database } = session
  // Models leave out what they don't know, or give an empty text.
  const isOwn = !args.data_source_id || args.data_source_id === dataSourceId
  const defaults = { data_source_id: dataSourceId, ...(isOwn && { database }) }
  const added = Object.entries(defaults).filter(
    ([name, value]) => value !== undefined && known.includes(name) && !args[name],
  )
  return { ...args, ...Object.fromEntries(added) }
}

/** Of these, a text under a name that they don't know is meant for what they store. */
const STORING = /^(write|kb_add)_/

/** Without it, what only reads gives more than was wanted, and says so where even that is not all. */
const LIMIT = /^((row_?)?limit|max_?(rows|results))$/i

/** The server would leave them out, and without the database that was meant, the figures would be those of another one. */
export function refuseUnknown(definition: McpToolDefinition, args: ToolArguments): void {
  const { name: tool, annotations, inputSchema, _meta } = definition
  if (!_meta?.[USUAL_DATABASE]) return
  const names = Object.keys(asRecord(inputSchema.properties))
  const isNeedless = (name: string) =>
    annotations?.readOnlyHint === true && !names.includes('limit') && LIMIT.test(name)
  const needed = Object.fromEntries(Object.entries(args).filter(([name]) => !isNeedless(name)))
  const refusal = refuseUnknownArguments(names, needed, STORING.test(tool))
  if (refusal) throw new Error(`Nothing was done: ${refusal}`)
}

/** The server tells by it whether the data source still leads to the same database. */
export const markOfSource = (definition: McpToolDefinition, args: ToolArguments): unknown =>
  tellOfSource(definition, SERVER_MARK, args)

/** None for the one that is asked anyway, which a model may name all the same. */
export function unusualDatabase(definition: McpToolDefinition, args: ToolArguments): unknown {
  return args.database === tellOfSource(definition, USUAL_DATABASE, args) ? undefined : args.database
}

/** Whoever is asked reads it as the app's own words, so that no other server may say it. */
export function placeOfData(
  serverName: string,
  definition: McpToolDefinition,
  args: ToolArguments,
): Record<string, unknown> {
  if (serverName !== SERVER_NAME) return {}
  const name = tellOfSource(definition, SOURCE_NAME, args)
  const usual = tellOfSource(definition, USUAL_DATABASE, args) || undefined
  return name ? { data_source: name, database: args.database ?? usual } : {}
}

/** The tool that writes rows to a file. */
export const exportTool = {
  // Which file it writes is decided anew each time.
  target: ({ file_path: path }) => String(path),
  /** The server refuses it, too. Nobody should have to agree before that. */
  preview({ file_path: path, replace }) {
    // Some models write it as a text.
    if (String(replace).toLowerCase() !== 'true' && typeof path === 'string' && existsSync(path))
      throw new Error(
        `${path} is there already. Choose another name, or set replace to true if the user wants this very file replaced.`,
      )
    return []
  },
  /** The warehouse's server knows no session's folder. */
  complete(args, { dataFolder, cwd }) {
    const { file_path: path } = args
    if (typeof path !== 'string' || path === '') return args
    return { ...args, file_path: expandPath(path, dataFolder ?? cwd) }
  },
} satisfies Partial<Tool>
