import type { Tool as McpToolDefinition } from '@modelcontextprotocol/sdk/types.js'
import { callServerTool, listServerTools, toMcpServer, toolNameFor, type McpServer } from '../mcp-clients'
import type { EngineSession } from '../sessions/session'
import { readCoreSettings } from '../settings/core-settings'
import { asRecord } from '../settings/settings-file'
import { untilAborted } from '../until-aborted'
import type { Tool, ToolArguments } from './tool'

/** Only a guess, for servers that don't say which of their tools change nothing; the user is still asked. */
const READING = /(^|[_-])(get|list|read|search|find|describe|show|select|query|explain|fetch)(?=[A-Z_-]|$)/

/** A server may first have to install itself; it goes on with that for the next turn. */
const WAIT_FOR_SERVER_MS = 20_000

function resultText(result: Record<string, unknown>): string {
  const blocks = Array.isArray(result.content) ? result.content.map(asRecord) : []
  const texts = blocks.map((block) => {
    if (typeof block.text === 'string') return block.text
    const { text, uri } = asRecord(block.resource)
    return typeof text === 'string'
      ? text
      : `[${String(block.type)}${typeof uri === 'string' ? ` ${uri}` : ''}]`
  })
  if (texts.length > 0) return texts.join('\n\n')
  return result.structuredContent === undefined ? 'Done.' : JSON.stringify(result.structuredContent)
}

/** The warehouse's tools ask which data source they shall use; the session knows. */
function withDataSource(
  definition: McpToolDefinition,
  args: ToolArguments,
  session: EngineSession,
): ToolArguments {
  const known = Object.keys(asRecord(definition.inputSchema.properties))
  const defaults = { data_source_id: session.dataSourceId, database: session.database }
  const added = Object.entries(defaults).filter(
    ([name, value]) => value !== undefined && known.includes(name) && args[name] == null,
  )
  return { ...args, ...Object.fromEntries(added) }
}

function toTool(server: McpServer, definition: McpToolDefinition): Tool {
  const name = toolNameFor(server.name, definition.name)
  return {
    name,
    description: definition.description ?? `Tool from ${server.name}`,
    kind: 'other',
    parameters: definition.inputSchema,
    ruleNames: [`mcp__${server.name}`],
    title: () => name,
    target: () => undefined,
    isTrusted: server.trust,
    isReadOnly: definition.annotations?.readOnlyHint ?? READING.test(definition.name),
    async run(args, { session, signal }) {
      const given = withDataSource(definition, args, session)
      const result = await callServerTool(server, definition.name, given, { signal })
      const text = resultText(result)
      if (result.isError) throw new Error(text)
      return text
    },
  }
}

/** Connects the session's servers and those of the settings. One that fails only lacks; the model is told. */
export async function loadMcpTools(
  session: EngineSession,
  signal: AbortSignal,
): Promise<{ tools: Tool[]; failures: string[] }> {
  const configured = readCoreSettings(session.cwd).merged.mcpServers.map(({ name, server }) =>
    toMcpServer(name, server),
  )
  const named = new Map([...configured, ...session.mcpServers].map((server) => [server.name, server]))
  const tools = new Map<string, Tool>()
  const failures: string[] = []
  await Promise.all(
    [...named.values()].map(async (server) => {
      try {
        const here = { cwd: session.cwd, ...server }
        const patience = AbortSignal.any([signal, AbortSignal.timeout(WAIT_FOR_SERVER_MS)])
        for (const definition of await untilAborted(listServerTools(here), patience)) {
          const tool = toTool(here, definition)
          tools.set(tool.name, tool)
        }
      } catch (error) {
        signal.throwIfAborted()
        console.error(`MCP server ${server.name} failed: ${(error as Error).message}`)
        failures.push(server.name)
      }
    }),
  )
  // The same order each time, whichever server answered first: endpoints cache by it.
  return { tools: [...tools.values()].sort((a, b) => (a.name < b.name ? -1 : 1)), failures }
}
