import { isEmoji, isIconUrl } from '@lumet/shared/icons/icon-values'
import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import type { FolderSourceConfig, LoadedSource } from '@lumet/shared/sources/source-types'

/** A drawing comes as its text, since it has the colour of what stands around it. */
export type ResolvedEntityIcon = { kind: 'emoji' | 'image' | 'drawing'; value: string }

export interface EntityIconRequest {
  /** The workspace's id; the one in a `LoadedSource` is a folder's name. */
  workspaceId: string
  type: 'source' | 'skill'
  slug: string
  /** As configured: an emoji or the address of a picture. */
  icon?: string
  iconPath?: string
  /** A service whose logo is shown for want of an icon. */
  service?: { url: string; provider: string }
}

export const sourceIconRequest = (
  { config, iconPath }: Pick<LoadedSource, 'config' | 'iconPath'>,
  workspaceId: string,
): EntityIconRequest => ({
  workspaceId,
  type: 'source',
  slug: config.slug,
  icon: config.icon,
  iconPath,
  service: getService(config),
})

function getService({ type, mcp, api, slug, provider }: FolderSourceConfig) {
  const url = type === 'mcp' ? mcp?.url : type === 'api' ? api?.baseUrl : undefined
  return url ? { url, provider: slug || provider } : undefined
}

export const skillIconRequest = (
  { slug, metadata, iconPath }: LoadedSkill,
  workspaceId: string,
): EntityIconRequest => ({ workspaceId, type: 'skill', slug, icon: metadata.icon, iconPath })

/** An icon that needs no loading. */
export function readIconValue(icon: unknown): ResolvedEntityIcon | undefined {
  if (typeof icon !== 'string') return undefined
  if (isEmoji(icon)) return { kind: 'emoji', value: icon }
  return isIconUrl(icon) ? { kind: 'image', value: icon } : undefined
}

export type IconReader = Pick<typeof window.desktopApi, 'readWorkspaceImage' | 'getLogoUrl'>

/** Whatever can't be read is as good as missing: there is always an icon to fall back to. */
export async function findEntityIcon(
  { workspaceId, icon, iconPath, service }: EntityIconRequest,
  api: IconReader,
): Promise<ResolvedEntityIcon | undefined> {
  const configured = readIconValue(icon)
  if (configured) return configured
  const path = iconPath && /(?:sources|skills)[\\/][^\\/]+[\\/][^\\/]+$/.exec(iconPath)?.[0]
  if (path) {
    const content = await api.readWorkspaceImage(workspaceId, path.replaceAll('\\', '/')).catch(() => null)
    if (content) return { kind: content.startsWith('data:') ? 'image' : 'drawing', value: content }
  }
  const logo = service && (await api.getLogoUrl(service.url, service.provider).catch(() => null))
  return logo ? { kind: 'image', value: logo } : undefined
}
