import { matchPatterns } from '@lumet/shared/utils/match-patterns'
import { permissionsConfigCache } from '@lumet/shared/dadud/policy/permissions-config'

/** For each of a source's tools whether the agent may use it in Plan mode without a question. */
export function checkPlanMode(workspaceRoot: string, slug: string, toolNames: readonly string[]): boolean[] {
  const { readOnlyMcpPatterns, blockedTools } = permissionsConfigCache.getMergedConfig({
    workspaceRootPath: workspaceRoot,
    activeSourceSlugs: [slug],
  })
  const names = toolNames.map((name) => `mcp__${slug}__${name}`)
  // All at once: a match of its own takes a millisecond, and some servers have thousands of tools.
  const matches = matchPatterns(readOnlyMcpPatterns, names)
  return names.map((name, i) => !blockedTools.has(name) && matches[i]!)
}
