import { isContentHeldBack } from '../config/workspaces/brought-content'
import { getBuiltinSources, getDocsSource } from './builtin-sources'
import { loadSource, loadWorkspaceSources } from './source-folders'
import { isBuiltinSource } from './source-slug'
import type { LoadedSource } from './source-types'
import { findWorkspaceSlug } from '../config/workspaces/find-workspace-slug'

export function loadAllSources(workspaceRoot: string): LoadedSource[] {
  return [
    ...(isContentHeldBack(workspaceRoot) ? [] : loadWorkspaceSources(workspaceRoot)),
    ...getBuiltinSources(findWorkspaceSlug(workspaceRoot), workspaceRoot),
  ]
}

/** In the given order; a slug without a source gives none. */
export function getSourcesBySlugs(workspaceRoot: string, slugs: readonly string[]): LoadedSource[] {
  if (slugs.length === 0) return []
  const isHeldBack = isContentHeldBack(workspaceRoot)
  const workspaceId = findWorkspaceSlug(workspaceRoot)
  return slugs.flatMap((slug) =>
    isBuiltinSource(slug)
      ? getDocsSource(workspaceId, workspaceRoot)
      : (!isHeldBack && loadSource(workspaceRoot, slug, workspaceId)) || [],
  )
}

/** Whether the source may serve a session now: it is enabled, and needs no sign-in or has it. */
export function isSourceUsable({ config }: Pick<LoadedSource, 'config'>): boolean {
  const authType = config[config.type as 'mcp' | 'api']?.authType ?? 'none'
  return config.enabled && (authType === 'none' || config.isAuthenticated === true)
}
