import { join } from 'node:path'
import { getWorkspaceSourcesPath } from '../config/workspaces/workspace-paths'
import { assertValidSourceSlug } from './source-slug'

/** Throws for a slug that is no plain folder name. */
export function getSourcePath(workspaceRoot: string, slug: string): string {
  assertValidSourceSlug(slug)
  return join(getWorkspaceSourcesPath(workspaceRoot), slug)
}
