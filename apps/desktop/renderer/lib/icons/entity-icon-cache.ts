import { findEntityIcon, type ResolvedEntityIcon, type EntityIconRequest } from './entity-icons'
import { svgToImageUrl } from './svg-images'

interface Entry {
  request: EntityIconRequest
  icon?: ResolvedEntityIcon
  loading?: Promise<void>
}

/** What this page has read so far, so that a known icon is there at the first drawing. */
const entries = new Map<string, Entry>()
const listeners = new Set<() => void>()

type EntityId = Pick<EntityIconRequest, 'type' | 'workspaceId' | 'slug'>
const keyOf = ({ type, workspaceId, slug }: EntityId) => `${type}:${workspaceId}:${slug}`

export function subscribeToEntityIcons(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

export const getLoadedIcon = (id: EntityId): ResolvedEntityIcon | undefined => entries.get(keyOf(id))?.icon

/** Reads an icon that is not known yet, or that is to be found elsewhere than before. */
export async function loadEntityIcon(request: EntityIconRequest): Promise<void> {
  const known = entries.get(keyOf(request))
  const isSame = known && JSON.stringify(known.request) === JSON.stringify(request)
  if (isSame && known.icon) return
  if (!isSame || !known.loading) startLoading(request, known?.icon)
  await entries.get(keyOf(request))?.loading
}

/** Reads the icons of these entities again, whose files may have changed. What is shown stays until then. */
export function reloadEntityIcons(type: EntityIconRequest['type']): void {
  for (const { request, icon } of [...entries.values()]) {
    if (request.type === type) startLoading(request, icon)
  }
}

function startLoading(request: EntityIconRequest, icon?: ResolvedEntityIcon): void {
  const key = keyOf(request)
  const entry: Entry = { request, icon }
  entries.set(key, entry)
  entry.loading = findEntityIcon(request, window.desktopApi).then((found) => {
    entry.loading = undefined
    // Somebody has asked anew in the meantime.
    if (entries.get(key) !== entry) return
    entry.icon = found
    listeners.forEach((listener) => listener())
  })
}

/** A badge is stored with its message, and a large picture would be with every one. */
const MAX_BADGE_ICON_LENGTH = 50_000
/** A badge doesn't know its surroundings: this can be read on light and on dark. */
const BADGE_DRAWING_COLOR = '#888'

/** The icon that a mention shows: an emoji or the address of a picture. */
export function findBadgeIcon(type: EntityIconRequest['type'], workspaceId: string, slug: string) {
  const icon = getLoadedIcon({ type, workspaceId, slug })
  if (!icon || icon.value.length > MAX_BADGE_ICON_LENGTH) return undefined
  return icon.kind === 'drawing' ? svgToImageUrl(icon.value, BADGE_DRAWING_COLOR) : icon.value
}
