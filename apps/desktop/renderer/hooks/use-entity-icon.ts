import { useEffect, useEffectEvent, useSyncExternalStore } from 'react'
import { findEntityIcon, readIconValue, type EntityIcon, type EntityIconRequest } from '@/lib/entity-icons'

interface Entry {
  request: EntityIconRequest
  icon?: EntityIcon
  loading?: Promise<void>
}

/** What this page has read so far, so that a known icon is there at the first drawing. */
const entries = new Map<string, Entry>()
const listeners = new Set<() => void>()

const keyOf = ({ type, workspaceId, slug }: Pick<EntityIconRequest, 'type' | 'workspaceId' | 'slug'>) =>
  `${type}:${workspaceId}:${slug}`

function subscribe(listener: () => void) {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/** Nothing while it loads, and where there is none. */
export function useEntityIcon(request: EntityIconRequest): EntityIcon | undefined {
  const key = keyOf(request)
  const loaded = useSyncExternalStore(subscribe, () => entries.get(key)?.icon)
  const load = useEffectEvent(() => void loadEntityIcon(request))
  useEffect(load, [key, request.icon, request.iconPath, request.service?.url])
  return readIconValue(request.icon) ?? loaded
}

/** Reads an icon that is not known yet, or that is to be found elsewhere than before. */
async function loadEntityIcon(request: EntityIconRequest): Promise<void> {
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

function startLoading(request: EntityIconRequest, icon?: EntityIcon): void {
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
