import { renameSync, statSync } from 'node:fs'

/**
 * Called before lines are added to a log that would grow for years. When they don't fit any more, the file becomes
 * "<name>.1", in place of the one before, and the next lines begin a new one.
 */
export function setFullLogAside(path: string, addedBytes: number, maxBytes: number): void {
  const size = statSync(path, { throwIfNoEntry: false })?.size ?? 0
  if (size > 0 && size + addedBytes > maxBytes) renameSync(path, `${path}.1`)
}
