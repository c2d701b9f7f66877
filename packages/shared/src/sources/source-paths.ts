import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { getWorkspaceSourcesPath } from '../config/workspaces/workspace-paths'
import { assertValidSourceSlug, SOURCE_SLUG_REGEX } from './source-slug'

/** Throws for a slug that is no plain folder name. */
export function getSourcePath(workspaceRoot: string, slug: string): string {
  assertValidSourceSlug(slug)
  return join(getWorkspaceSourcesPath(workspaceRoot), slug)
}

export function sourceExists(workspaceRoot: string, slug: string): boolean {
  return SOURCE_SLUG_REGEX.test(slug) && existsSync(getSourcePath(workspaceRoot, slug))
}
