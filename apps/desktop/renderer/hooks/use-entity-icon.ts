/*
 * Gives a component the icon of an entity, read from a shared cache that redraws it once the icon
 * is loaded.
 */
import { useEffect, useEffectEvent, useSyncExternalStore } from 'react'
import { getLoadedIcon, loadEntityIcon, subscribeToEntityIcons } from '@/lib/icons/entity-icon-cache'
import { readIconValue, type ResolvedEntityIcon, type EntityIconRequest } from '@/lib/icons/entity-icons'

/** Nothing while it loads, and where there is none. */
export function useEntityIcon(request: EntityIconRequest): ResolvedEntityIcon | undefined {
  const { type, workspaceId, slug } = request
  const loaded = useSyncExternalStore(subscribeToEntityIcons, () => getLoadedIcon(request))
  // Reads the latest request without being a dependency, so a request object built anew in each
  // render starts no new load.
  const load = useEffectEvent(() => void loadEntityIcon(request))
  useEffect(() => load(), [type, workspaceId, slug, request.icon, request.iconPath, request.service?.url])
  return readIconValue(request.icon) ?? loaded
}
