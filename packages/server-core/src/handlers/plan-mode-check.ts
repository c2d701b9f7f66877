import { matchesAny } from '@lumet/shared/dadud/policy/match-patterns'
import { permissionsConfigCache } from '@lumet/shared/dadud/policy/permissions-config'

/** Which tools of a source the agent may use in Plan mode without a question. */
export function createPlanModeCheck(workspaceRoot: string, slug: string): (toolName: string) => boolean {
  const { readOnlyMcpPatterns, blockedTools } = permissionsConfigCache.getMergedConfig({
    workspaceRootPath: workspaceRoot,
    activeSourceSlugs: [slug],
  })
  return (toolName) => {
    const name = `mcp__${slug}__${toolName}`
    return !blockedTools.has(name) && matchesAny(readOnlyMcpPatterns, name)
  }
}
