import { atom } from 'jotai'
import type { OrvanCapabilitySnapshot } from './shell-types'

/** None without a workspace. A session without a folder has a key of its own. */
export function getOrvanCapabilityCacheKey(
  workspaceId?: string | null,
  workingDirectory?: string | null,
  connectionSlug?: string | null,
): string | undefined {
  if (!workspaceId) return undefined
  return JSON.stringify([workspaceId, workingDirectory ?? null, connectionSlug ?? null])
}

/** What the agent engine offers where, as far as this window has seen it. */
export const engineOffersAtom = atom<ReadonlyMap<string, OrvanCapabilitySnapshot>>(new Map())
