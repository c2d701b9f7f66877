import { statSync } from 'node:fs'
import { followLinks } from '@lumet/shared/utils/path-containment'
import { expandPath } from '@lumet/shared/utils/paths'
import type { EngineSession } from '../sessions/session'
import type { EngineRecord } from '../sessions/transcript'

/** Nothing for a file that isn't there. */
export function stampOf(path: string): string | undefined {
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

/**
 * For a session that goes on in another process: whoever changed a file meanwhile must not lose that to what the agent
 * remembers of it. Its own edits count as such a change, since they show it a part only.
 */
export function recallFiles(session: EngineSession, records: EngineRecord[]): void {
  const paths = new Map<string, string>()
  const seenAt = new Map<string, number>()
  for (const { message, timestamp, toolCallResult } of records) {
    for (const { functionCall: call, functionResponse: response } of message?.parts ?? []) {
      const path = call && ['read_file', 'write_file'].includes(call.name) && call.args.path
      if (typeof path === 'string') paths.set(call!.id, expandPath(path, session.cwd))
      const seen = response && toolCallResult?.status === 'completed' && paths.get(response.id)
      if (seen) seenAt.set(followLinks(seen), Date.parse(timestamp))
    }
  }
  for (const [path, time] of seenAt) {
    const stats = statSync(path, { throwIfNoEntry: false })
    // Another file that was moved here may be older.
    const isChanged = stats && Math.max(stats.mtimeMs, stats.ctimeMs) > time
    session.seenFiles.set(path, isChanged ? 'changed' : stampOf(path))
  }
}
