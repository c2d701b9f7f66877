/*
 * Starts a program as an MCP server, asks for its tools within a time limit and judges them by the
 * same checkTools as remote servers. What the program writes to stderr is gathered meanwhile,
 * because it often explains a failed start better than the error does. Failures become results,
 * and the client is closed at the end in both cases.
 */
import { failAfter } from '@lumet/core/time-limit'
import { debug } from '@lumet/core/scoped-logger'
import { errorText } from '@lumet/core/error-text'
import { hideInError } from './hide-access-keys'
import { LumetMcpClient } from './mcp-client'
import type { McpValidationResult } from './mcp-validation-result'
import { checkTools } from './validate-mcp-connection'

export interface StdioMcpSettings {
  command: string
  args?: string[]
  env?: Record<string, string>
  cwd?: string
  /** Milliseconds. */
  timeout?: number
}

/**
 * In characters, counted from the end: older output is dropped first.
 */
const MAX_STDERR_LENGTH = 10_000

/** Whether a program is an MCP server that offers tools that a model can use. Never fails. */
export async function validateStdioMcpConnection(settings: StdioMcpSettings): Promise<McpValidationResult> {
  const { command, args = [], env, cwd, timeout = 30_000 } = settings
  // The arguments may hold secrets.
  debug(`[stdio-validation] Starting ${command} with ${args.length} arguments`)
  let stderr = ''
  const client = new LumetMcpClient({ transport: 'stdio', command, args, env, cwd }, (text) => {
    stderr = (stderr + text).slice(-MAX_STDERR_LENGTH)
  })
  // describeFailure knows this error by its first word, so the two must change together.
  const late = () => new Error(`Timeout: Process did not respond within ${timeout}ms`)
  try {
    const result = checkTools(await failAfter(client.listTools(), timeout, late))
    // The server is not asked for these: `npx` with the arguments `-y` and `tool` gives the name
    // `npx` and the version `-y tool`.
    return result.success ? { ...result, serverInfo: { name: command, version: args.join(' ') } } : result
  } catch (error) {
    debug(`[stdio-validation] Error: ${errorText(error)}`)
    return {
      success: false,
      errorType: 'failed',
      error: describeFailure(error, command, hideInError(stderr.trim(), { env })),
    }
  } finally {
    // A failure to close must not replace the result that is already being returned.
    await client.close().catch(() => {})
  }
}

/**
 * The causes with a clear remedy come first; after them, the first line of stderr goes before the
 * error's own text.
 */
function describeFailure(error: unknown, command: string, stderr: string): string {
  const text = errorText(error)
  const code = (error as NodeJS.ErrnoException).code
  if (code === 'ENOENT') {
    return `Command not found: "${command}". Install the required dependency and try again.`
  }
  if (code === 'EACCES') return `Permission denied running "${command}". Check file permissions.`
  if (text.startsWith('Timeout')) {
    return 'Server startup timeout. The process may be hanging or waiting for input.'
  }
  return stderr ? `Process error: ${stderr.split('\n')[0]!.trim()}` : text
}
