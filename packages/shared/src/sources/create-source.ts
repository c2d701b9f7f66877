/*
 * Creates a source folder from a short description: picks a free slug, writes the config and a
 * guide to fill in, then looks for an icon. The files are written before any network request, so
 * the source exists even if no logo can be found. Because that request takes time, the config is
 * read again before the logo is noted in it.
 */
import { randomUUID } from 'node:crypto'
import { listSubdirNames, getWorkspaceSourcesPath } from '../config/workspaces/workspace-paths'
import { isIconUrl, validateIconValue } from '../icons/icon-values'
import { freeSlug } from '../utils/name-slug'
import { getHighQualityLogoUrl } from '../utils/provider-logos'
import { saveSourceConfig, saveSourceGuide } from './save-source'
import { deriveServiceUrl } from './service-from-url'
import { downloadSourceIcon, loadSourceConfig } from './source-folders'
import { isReservedSourceSlug } from './source-slug'
import type { FolderSourceConfig } from './source-types'

/**
 * Leaves out the id, the slug and the times, which createSource sets itself.
 */
export type NewSource = Pick<
  FolderSourceConfig,
  'name' | 'provider' | 'type' | 'mcp' | 'api' | 'local' | 'icon'
> & {
  enabled?: boolean
}

export function generateSourceSlug(workspaceRoot: string, name: string): string {
  // Cutting comes before trimming because the cut can leave a hyphen at the end. One hyphen at
  // each side is enough to remove, as runs have already become one.
  const slug = name
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .slice(0, 50)
    .replace(/^-|-$/g, '')
  // Any folder counts as taken, even one without a readable config.
  const taken = new Set(listSubdirNames(getWorkspaceSourcesPath(workspaceRoot)))
  return freeSlug(slug || 'source', (candidate) => taken.has(candidate) || isReservedSourceSlug(candidate))
}

function initialGuide(name: string): string {
  return `# ${name}

## Guidelines

(Add usage guidelines here)

## Context

(Add context about this source)
`
}

/** Throws for an invalid record. Without an icon of its own, the source gets its service's logo. */
export async function createSource(workspaceRoot: string, input: NewSource): Promise<FolderSourceConfig> {
  const { name, provider, type, enabled = true } = input
  const slug = generateSourceSlug(workspaceRoot, name)
  const icon = validateIconValue(input.icon, 'Sources')
  const now = Date.now()
  // Only the block that belongs to the type is copied: an "api" source given a "local" block loses
  // the latter.
  const config: FolderSourceConfig = {
    id: `${slug}_${randomUUID().slice(0, 8)}`,
    name,
    slug,
    enabled,
    provider,
    type,
    ...(input[type] && { [type]: input[type] }),
    ...(icon && { icon }),
    createdAt: now,
    updatedAt: now,
  }
  // Comes first because it throws for an invalid record, before a guide or an icon is written.
  saveSourceConfig(workspaceRoot, config)
  saveSourceGuide(workspaceRoot, slug, { raw: initialGuide(name) })
  if (icon) {
    // Only an address needs a download; an emoji is complete as it stands.
    if (isIconUrl(icon)) await downloadSourceIcon(workspaceRoot, slug, icon)
    return config
  }
  const logo = await getHighQualityLogoUrl(deriveServiceUrl(config) ?? '', provider)
  if (!logo || !(await downloadSourceIcon(workspaceRoot, slug, logo))) return config
  // Somebody may have changed the source while the network was asked.
  const current = loadSourceConfig(workspaceRoot, slug)
  // Adds just the logo to the newest record, so changes made meanwhile survive. A source deleted
  // meanwhile loads as null and is not created again.
  if (current) saveSourceConfig(workspaceRoot, { ...current, icon: logo })
  return { ...config, icon: logo }
}
