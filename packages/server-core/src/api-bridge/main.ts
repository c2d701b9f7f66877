// Offers REST sources to an agent engine that starts this program itself. Standard output carries the protocol.
import { StdioServerTransport } from '@modelcontextprotocol/sdk/server/stdio.js'
import { createLocalMcpServer } from '@lumet/shared/mcp/local-server'
import { readJsonFileSync } from '@lumet/shared/utils/json-files'
import { parseArgs } from 'node:util'
import { createBridgeTool, type BridgeSource } from './bridge-tools'

/**
 * The return type never tells the compiler that nothing follows a call, so config counts as a
 * string after its check below. The message goes to standard error, since text on standard output
 * would mix with the protocol.
 */
function fail(...message: unknown[]): never {
  console.error(...message)
  process.exit(1)
}

function readSources(path: string): BridgeSource[] {
  try {
    // A file without sources gives an empty list, which ends the program further down.
    return (readJsonFileSync(path) as { sources?: BridgeSource[] }).sources ?? []
  } catch (error) {
    return fail(`Failed to load config from ${path}:`, error)
  }
}

for (const signal of ['SIGTERM', 'SIGINT'] as const) {
  process.on(signal, () => {
    console.error(`Bridge server received ${signal}, shutting down gracefully`)
    process.exit(0)
  })
}
// With this listener Node logs the rejection and goes on; by default it would end the process.
process.on('unhandledRejection', (reason) =>
  console.error('Unhandled promise rejection in bridge server:', reason),
)

/**
 * Without strict, unknown options raise nothing, but a bare --config arrives as true. Hence the
 * typeof checks on both values.
 */
const { values } = parseArgs({
  options: { config: { type: 'string' }, session: { type: 'string' } },
  strict: false,
})
const { config, session } = values
if (typeof config !== 'string') fail('Usage: bridge-mcp-server --config <path> [--session <path>]')
const sources = readSources(config)
if (sources.length === 0) fail('No sources configured')

const sessionPath = typeof session === 'string' ? session : undefined
const tools = sources.map((source) => createBridgeTool(source, sessionPath))
await createLocalMcpServer({ name: 'lumet-agent-api-bridge', version: '0.3.1', tools }).connect(
  new StdioServerTransport(),
)
console.error(`Bridge MCP Server started with ${sources.length} API sources`)
