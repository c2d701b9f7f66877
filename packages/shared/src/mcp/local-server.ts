import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js'
import type { CallToolResult, ToolAnnotations } from '@modelcontextprotocol/sdk/types.js'
import * as z from 'zod'
import { readArgument, refuseUnknownArguments } from '../utils/given-arguments'

/** A tool that runs in this process. */
export interface LocalTool<Fields extends z.ZodRawShape = z.ZodRawShape> {
  name: string
  description: string
  /** The fields of its arguments. */
  inputSchema: Fields
  /** The signal comes when nobody waits for the result any more. */
  handler: (args: z.infer<z.ZodObject<Fields>>, signal?: AbortSignal) => Promise<CallToolResult>
  annotations?: ToolAnnotations
}

export function localTool<Fields extends z.ZodRawShape>(
  name: string,
  description: string,
  inputSchema: Fields,
  handler: LocalTool<Fields>['handler'],
  { annotations }: Pick<LocalTool, 'annotations'> = {},
): LocalTool {
  const tool = { name, description, inputSchema, handler, ...(annotations && { annotations }) }
  // The server checks the arguments against the very schema that the handler's type comes from.
  return tool as unknown as LocalTool
}

function onlyKnown(fields: z.ZodRawShape) {
  const refuse = (input: unknown) => {
    const args = input as Record<string, unknown>
    // An API gets its data in `params`. A change without any may have them in their place.
    return refuseUnknownArguments(Object.keys(fields), args, args.method !== 'GET' && !args.params)
  }
  const shape = Object.entries(fields).map(([name, field]) => [
    name,
    z.safeParse(field, undefined).success
      ? z.preprocess((value) => readArgument(field, value), field)
      : field,
  ])
  return z
    .looseObject(Object.fromEntries(shape) as z.ZodRawShape)
    .refine((args) => !refuse(args), { error: ({ input }) => refuse(input) })
    .meta({ additionalProperties: false })
}

/** An MCP server without a process or a socket: whoever uses it connects a transport in memory. */
export function createLocalMcpServer(options: {
  name: string
  version: string
  tools: readonly LocalTool[]
}): McpServer {
  const { name: serverName, version, tools } = options
  const server = new McpServer({ name: serverName, version })
  for (const { name, description, inputSchema, handler, annotations } of tools) {
    server.registerTool(
      name,
      { description, inputSchema: onlyKnown(inputSchema), ...(annotations && { annotations }) },
      (args: Record<string, unknown>, { signal }) => handler(args, signal),
    )
  }
  return server
}
