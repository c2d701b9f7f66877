import { permissionsConfigCache } from '@lumet/shared/dadud/permissions-config'

/** Which tools of a source the agent may use in Plan mode without a question. */
export function createPlanModeCheck(workspaceRoot: string, slug: string): (toolName: string) => boolean {
  const shared = [
    permissionsConfigCache.getDefaultConfig(),
    permissionsConfigCache.getWorkspaceConfig(workspaceRoot),
  ].flatMap((config) => config?.allowedMcpPatterns ?? [])
  // A source's own rules reach its own tools only.
  const own = permissionsConfigCache.getSourceConfig(workspaceRoot, slug)?.allowedMcpPatterns ?? []
  const patterns = [...shared, ...own.map((pattern) => `mcp__${slug}__.*${pattern}`)].flatMap(toRegex)
  return (toolName) => patterns.some((pattern) => pattern.test(`mcp__${slug}__${toolName}`))
}

function toRegex(pattern: string): RegExp[] {
  try {
    return [new RegExp(pattern)]
  } catch {
    return []
  }
}
