import type { McpTool } from './mcp-requests'
import type { PooledTool } from './tool-pool'
import { findInvalidProperties } from './tool-schema-check'

const EMPTY_SCHEMA: PooledTool['inputSchema'] = { type: 'object', properties: {} }

/** As a source's tool is shown to the agent; nothing for one that no model takes, which would end the whole chat. */
export function toPooledTool(slug: string, tool: McpTool): PooledTool | undefined {
  const { $schema: _dialect, ...schema }: Record<string, unknown> = tool.inputSchema
  const pooled = {
    name: `mcp__${slug}__${tool.name}`,
    description: tool.description || `Tool from ${slug}`,
    inputSchema: Object.keys(schema).length > 0 ? (schema as PooledTool['inputSchema']) : EMPTY_SCHEMA,
  }
  try {
    // Fails for what is nested without end.
    JSON.stringify(pooled)
    return findInvalidProperties(schema).length === 0 ? pooled : undefined
  } catch {
    return undefined
  }
}
