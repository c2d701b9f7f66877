import { cutText } from '@lumet/core/cut-text'
import { errorText } from '@lumet/core/error-text'
import { withTimeLimit } from '@lumet/core/time-limit'
import { EXPORT_TOOL } from '@lumet/shared/dadud/permission-request'
import { httpStatusOf, isUnanswered, LOOK_FIRST } from '@lumet/shared/mcp/mcp-requests'
import { toModelParameters, toPlainParameters } from '@lumet/shared/mcp/model-parameters'
import { tellStructuredContent } from '@lumet/shared/mcp/structured-content'
import { API_ADDRESS, SERVER_MARK } from '@lumet/shared/mcp/tool-pool'
import { nameApiPath } from '@lumet/shared/sources/rest/api-address'
import { isReservedSourceSlug } from '@lumet/shared/sources/source-slug'
import type { Tool as McpToolDefinition } from '@modelcontextprotocol/sdk/types.js'
import { toMcpServer, type McpServer } from '../mcp/mcp-server'
import { callServerTool, endFormerServers, listServerTools } from '../mcp/server-tools'
import { APP_SERVER_NAME, toModelName, trueNameFor } from '../mcp/tool-names'
import type { EngineSession } from '../sessions/session'
import { readCoreSettings } from '../settings/core-settings'
import { asRecord, readSettings } from '../settings/settings-file'
import { expandVariables, variableReader } from '../settings/variables'
import { untilAborted } from '../until-aborted'
import type { Tool, ToolArguments, ToolOutput } from './tool'
import {
  exportTool,
  isOfWarehouse,
  markOfSource,
  placeOfData,
  refuseUnknown,
  unusualDatabase,
  withDataSource,
} from './warehouse-tools'

/** Only a guess, for servers that don't say which of their tools change nothing; the user is still asked. */
const READING = /(^|[_-])(get|list|read|search|find|describe|show|fetch)(?=[A-Z_-]|$)/
/** These sound like it as well, but take whole statements, which may change something. */
const QUERYING = /(^|[_-])(select|query|explain)(?=[A-Z_-]|$)/

/** A server may first have to install itself; it goes on with that for the next turn. */
const WAIT_FOR_SERVER_MS = 20_000

/** One that was waited for in vain gets so long in the next turns. */
const SECOND_CHANCE_MS = 1000

const LONGEST_REASON = 1000

const missedServers = new Set<string>()

async function listInTime(
  server: McpServer,
  session: string,
  signal: AbortSignal,
  onWaiting: (name: string) => void,
): Promise<McpToolDefinition[]> {
  const key = JSON.stringify(server)
  const patience = missedServers.has(key) ? SECOND_CHANCE_MS : WAIT_FOR_SERVER_MS
  const notice = setTimeout(() => onWaiting(server.name), SECOND_CHANCE_MS)
  try {
    const tools = await withTimeLimit(patience, signal, (limited) =>
      untilAborted(listServerTools(server, session), limited),
    )
    missedServers.delete(key)
    return tools
  } catch (error) {
    // The user's stop says nothing of the server.
    if (!signal.aborted) missedServers.add(key)
    throw error
  } finally {
    clearTimeout(notice)
  }
}

function readResult(result: Record<string, unknown>): ToolOutput {
  const blocks = Array.isArray(result.content) ? result.content.map(asRecord) : []
  const pictures = blocks.flatMap(({ type, data, mimeType }) =>
    type === 'image' && typeof data === 'string' && typeof mimeType === 'string' ? [{ data, mimeType }] : [],
  )
  return { text: textOf(blocks, result.structuredContent), pictures }
}

function textOf(blocks: Record<string, unknown>[], structured: unknown): string {
  const texts = blocks.map((block) => {
    if (typeof block.text === 'string') return block.text
    const { text, uri } = asRecord(block.resource ?? block)
    return typeof text === 'string'
      ? text
      : `[${String(block.type)}${typeof uri === 'string' ? ` ${uri}` : ''}]`
  })
  const more = tellStructuredContent(blocks, structured)
  return [...texts, ...(more === undefined ? [] : [more])].join('\n\n')
}

/** Such a tool can do all that its service offers, so that only method and path tell what a call is about. */
function describeRestCall(args: ToolArguments, address: string): string {
  const method = typeof args.method === 'string' && args.method ? args.method.toUpperCase() : 'GET'
  return typeof args.path === 'string' ? `${method} ${nameApiPath(address, args.path, method)}` : method
}

function toTool(server: McpServer, definition: McpToolDefinition): Tool {
  const trueName = trueNameFor(server.name, definition.name)
  const name = toModelName(trueName)
  // The app's own pool has given such names already.
  const { schema, restore } = toModelParameters(toPlainParameters(definition.inputSchema))
  const isFromApp = server.name === APP_SERVER_NAME
  /** The app tells by it whether a source still leads to the same server. */
  const markOf = (args: ToolArguments) =>
    isFromApp ? definition._meta?.[SERVER_MARK] : markOfSource(definition, args)
  const address = isFromApp ? definition._meta?.[API_ADDRESS] : undefined
  const describeCall = (args: ToolArguments) =>
    typeof address === 'string' ? describeRestCall(args, address) : undefined
  return {
    name,
    trueName,
    description: definition.description ?? `Tool from ${server.name}`,
    kind: 'other',
    parameters: schema,
    // The app's server has the tools of all sources, of which each is a server to the user.
    ruleNames: [trueName, `mcp__${server.name}`, ...(isFromApp ? [trueName.split('__', 2).join('__')] : [])],
    title(args) {
      const call = describeCall(args)
      return call ? `${trueName}: ${call}` : trueName
    },
    target: describeCall,
    reach(args, session) {
      const given = withDataSource(server.name, definition, args, session)
      return JSON.stringify([
        isFromApp ? undefined : server,
        given.data_source_id,
        markOf(given),
        unusualDatabase(definition, given),
        // Who always allows a new file has not agreed to its loss once somebody works with it.
        trueName === EXPORT_TOOL && given.replace,
      ])
    },
    place: (args, session) =>
      placeOfData(server.name, definition, withDataSource(server.name, definition, args, session)),
    ...(trueName === EXPORT_TOOL && exportTool),
    complete(args, session) {
      const given = restore(args) as ToolArguments
      // Before the user is asked about it.
      if (!isFromApp) refuseUnknown(definition, given)
      return trueName === EXPORT_TOOL ? exportTool.complete(given, session) : given
    },
    isFromApp,
    isTrusted: server.trust,
    isReadOnly:
      definition.annotations?.readOnlyHint ??
      (READING.test(definition.name) || (QUERYING.test(definition.name) && 'by name')),
    async run(args, { session, signal }) {
      const given = withDataSource(server.name, definition, args, session)
      // When that is changed during the turn, nothing is done there, and the model is told so.
      const meta = markOf(given) ? { [SERVER_MARK]: markOf(given) } : undefined
      // The app looks after the tools of its sources itself.
      const meant = isFromApp ? undefined : definition
      const call = callServerTool(server, definition.name, given, {
        signal,
        meta,
        meant,
        session: isOfWarehouse(definition) ? undefined : session.id,
      })
      // A stop doesn't wait until the session's own server has started.
      const result = await untilAborted(call, signal).catch((error: unknown) => {
        throw isUnanswered(error) ? new Error(errorText(error) + LOOK_FIRST) : error
      })
      const output = readResult(result)
      if (result.isError) throw new Error(output.text || 'The server did not say why it failed')
      return { ...output, text: output.text || 'Done.' }
    },
  }
}

/** The tools behind such names have rights of their own, and those of a server `session__x` begin with one of them, too. */
function isNameOfApp(name: string, session: EngineSession): boolean {
  const isInApp = session.mcpServers.some((server) => server.name === APP_SERVER_NAME)
  const [start = ''] = name.split('__')
  return start === APP_SERVER_NAME || (isInApp && isReservedSourceSlug(start))
}

/** Connects the session's servers, the client's own and those of the settings. One that fails only lacks; the model is told why. */
export async function loadMcpTools(
  session: EngineSession,
  clientServers: McpServer[],
  signal: AbortSignal,
  onWaiting: (name: string) => void = () => {},
): Promise<{ tools: Tool[]; failures: string[] }> {
  const valueForUser = variableReader()
  const valueForWorkspace = variableReader(asRecord(readSettings('workspace', session.cwd).env))
  const ofSettings = readCoreSettings(session.cwd).merged.mcpServers
  const failures = ofSettings.map(({ name }) => name).filter((name) => isNameOfApp(name, session))
  const allowed = ofSettings.filter(({ name }) => !failures.includes(name))
  const configured = allowed.map(({ name, scope, server }) => {
    const { env, headers } = server
    const valueOf = scope === 'workspace' ? valueForWorkspace : valueForUser
    return toMcpServer(name, {
      cwd: session.cwd,
      ...server,
      ...(env && { env: expandVariables(env, valueOf) }),
      ...(headers && { headers: expandVariables(headers, valueOf) }),
    })
  })
  const others = [...session.mcpServers, ...clientServers].map((server) => ({ cwd: session.cwd, ...server }))
  await untilAborted(endFormerServers(session.cwd, configured, others), signal)
  const servers = new Map([...configured, ...others].map((server) => [server.name, server]))
  const tools = new Map<string, Tool>()
  await Promise.all(
    [...servers.values()].map(async (server) => {
      try {
        const definitions = await listInTime(server, session.id, signal, onWaiting)
        for (const definition of definitions) {
          const tool = toTool(server, definition)
          if (tool.isFromApp || !tools.get(tool.name)?.isFromApp) tools.set(tool.name, tool)
        }
      } catch (error) {
        signal.throwIfAborted()
        // Servers mostly refuse without a word.
        const reason = [httpStatusOf(error) ?? [], errorText(error)].flat().join(': ')
        console.error(`MCP server ${server.name} failed: ${reason}`)
        // A typing error in its command, for instance, of which the user hears nowhere else.
        failures.push(
          `${server.name} (${JSON.stringify(cutText(reason, LONGEST_REASON).replace(/\s+/g, ' '))})`,
        )
      }
    }),
  )
  // The same order each time, whichever server answered first: endpoints cache by it.
  return { tools: [...tools.values()].sort((a, b) => (a.name < b.name ? -1 : 1)), failures }
}
