import { statSync } from 'node:fs'
import { followLinks } from '@lumet/shared/utils/path-containment'
import type { EngineSession } from '../sessions/session'

/** Nothing for a file that isn't there. */
function stampOf(path: string): string | undefined {
  const stats = statSync(path, { throwIfNoEntry: false })
  return stats && [stats.ino, stats.size, stats.mtimeMs].join()
}

/** The agent knows the file as it is now. */
export function noteFile({ seenFiles }: EngineSession, path: string): void {
  seenFiles.set(followLinks(path), stampOf(path))
}

export const isFileKnown = ({ seenFiles }: EngineSession, path: string) => seenFiles.has(followLinks(path))

/** False when somebody else has changed the file since the agent last read or wrote it. */
export function isAsSeen({ seenFiles }: EngineSession, path: string): boolean {
  const place = followLinks(path)
  const stamp = stampOf(path)
  return stamp === undefined || !seenFiles.has(place) || seenFiles.get(place) === stamp
}
