import type { McpTool } from './mcp-requests'
import { toModelParameters, type ModelParameters } from './model-parameters'
import type { PooledTool } from './tool-pool'
import { findInvalidProperties } from './tool-schema-check'

const EMPTY_SCHEMA: PooledTool['inputSchema'] = { type: 'object', properties: {} }

export interface SourceTool {
  originalName: string
  definition: PooledTool
  restore?: ModelParameters['restore']
}

/** As a source's tool is shown to the agent; nothing for one that no model takes, which would end the whole chat. */
export function toSourceTool(slug: string, tool: McpTool): SourceTool | undefined {
  const { $schema: _dialect, ...schema }: Record<string, unknown> = tool.inputSchema
  const definition = {
    name: `mcp__${slug}__${tool.name}`,
    description: tool.description || `Tool from ${slug}`,
    inputSchema: Object.keys(schema).length > 0 ? (schema as PooledTool['inputSchema']) : EMPTY_SCHEMA,
  }
  try {
    // Fails for what is nested without end.
    JSON.stringify(definition)
    if (findInvalidProperties(schema).length === 0) return { originalName: tool.name, definition }
    const renamed = toModelParameters(schema)
    const inputSchema = renamed.schema as PooledTool['inputSchema']
    return {
      originalName: tool.name,
      definition: { ...definition, inputSchema },
      restore: renamed.restore,
    }
  } catch {
    return undefined
  }
}
