import { get, KEYS } from './local-storage'

/** The folders in which the user's agents have worked, the latest first. */
export function getRecentWorkingDirs(workspaceId?: string): string[] {
  const stored = get<unknown>(KEYS.recentWorkingDirs, [], workspaceId)
  return Array.isArray(stored) ? stored.filter((path) => typeof path === 'string') : []
}
