import type { PooledTool } from './tool-pool'

/**
 * The same for one tool, however often its server lists it: some write the time into their texts, or list what belongs to
 * a tool in another order after each start.
 */
export function identifyTool({ name, description, inputSchema, annotations }: PooledTool): string {
  const parts = JSON.stringify([description, inputSchema, annotations])
    .replace(/\d+/g, '')
    .split(/[,{}[\]]+/)
  return [name, ...parts.sort()].join('\n')
}
