import { statSync, type Stats } from 'node:fs'
import { stat } from 'node:fs/promises'
import { dirname } from 'node:path'
import { followLinks } from '@lumet/shared/utils/path-containment'
import { expandPath } from '@lumet/shared/utils/paths'
import { untilAnswering } from '@lumet/shared/utils/answering-paths'
import type { EngineSession } from '../sessions/session'
import type { EngineRecord } from '../sessions/transcript'
import { ALL_LINES, linesOfPassage, NO_LINES, type LineRange } from './show-passage'

export interface SeenFile {
  /** What it looked like then. */
  stamp: string | undefined
  lines: LineRange[]
  /** Of a later state that the agent knows of, without what stands there now. */
  toldStamp?: string
}

const toStamp = ({ ino, size, mtimeMs }: Stats): string => [ino, size, mtimeMs].join()

/** Nothing for a file that isn't there. */
export function stampOf(path: string): string | undefined {
  const stats = statSync(path, { throwIfNoEntry: false })
  return stats && toStamp(stats)
}

/** The agent knows these lines of the file as it is now, or was at the given stamp. */
export function noteFile(
  { seenFiles }: EngineSession,
  path: string,
  {
    lines = ALL_LINES,
    stamp = stampOf(path),
    toldStamp,
  }: { lines?: LineRange } & Partial<Pick<SeenFile, 'stamp' | 'toldStamp'>> = {},
): void {
  const place = followLinks(path)
  const seen = seenFiles.get(place)
  const known = seen && seen.stamp === stamp && lines !== ALL_LINES ? seen.lines : []
  seenFiles.set(place, { stamp, lines: [...known, lines], toldStamp })
}

/** The model no longer sees what it has read. Whoever changed a file since then must still not lose that. */
export function forgetContents(session: EngineSession): void {
  forgetLines(session)
  forgetToldChanges(session)
}

function forgetLines({ seenFiles }: EngineSession): void {
  for (const seen of seenFiles.values()) seen.lines = []
}

/** The model no longer sees which files it was told of. */
export function forgetToldChanges({ seenFiles }: EngineSession): void {
  for (const seen of seenFiles.values()) seen.toldStamp = undefined
}

export const isFileSeen = ({ seenFiles }: EngineSession, path: string) => seenFiles.has(followLinks(path))

/** Whether the agent has written the file, or read it to its end. */
export function isKnownWhole({ seenFiles }: EngineSession, path: string): boolean {
  const ranges = seenFiles.get(followLinks(path))?.lines ?? []
  let end = 0
  for (const [first, last] of ranges.toSorted(([a], [b]) => a - b))
    if (first <= end + 1) end = Math.max(end, last)
  return end === Infinity
}

/** False when somebody else has changed the file since the agent last read or wrote it. */
export function isAsSeen({ seenFiles }: EngineSession, path: string): boolean {
  const stamp = stampOf(path)
  const seen = seenFiles.get(followLinks(path))
  return stamp === undefined || !seen || seen.stamp === stamp
}

/** The agent knows that the file is no longer as it has seen it. */
export function noteChange({ seenFiles }: EngineSession, path: string): void {
  const seen = seenFiles.get(followLinks(path))
  if (seen) seen.toldStamp = stampOf(path)
}

/** Whether the agent has seen the file as it is, or knows that it is another one by now. */
export const isChangeKnown = (session: EngineSession, path: string): boolean =>
  isAsSeen(session, path) || session.seenFiles.get(followLinks(path))?.toldStamp === stampOf(path)

/** Few folders hold the files, and on a network drive each look takes its time. */
function askFoldersOnce(): (path: string) => Promise<void> {
  const answers = new Map<string, Promise<void>>()
  return (path) => {
    const folder = dirname(path)
    const answer = answers.get(folder) ?? untilAnswering(folder)
    answers.set(folder, answer)
    return answer
  }
}

/** Which files are no longer as the agent knows them. Each change is told once. */
export async function takeChangedFiles({ seenFiles }: EngineSession): Promise<string[]> {
  const untilFolderAnswers = askFoldersOnce()
  // All at once, while other sessions go on.
  const changed = [...seenFiles].map(async ([path, seen]) => {
    try {
      await untilFolderAnswers(path)
      const stamp = toStamp(await stat(path))
      if (stamp === seen.stamp || stamp === seen.toldStamp) return []
      seen.toldStamp = stamp
      return [path]
    } catch {
      // Whoever needs the file hears then why it can't be read.
      return []
    }
  })
  return (await Promise.all(changed)).flat()
}

/**
 * For a session that goes on in another process: whoever changed a file meanwhile must not lose that to what the agent
 * remembers of it. Its own edits count as such a change, since they show it a part only.
 */
export async function recallFiles(session: EngineSession, records: EngineRecord[]): Promise<void> {
  const paths = new Map<string, string>()
  const edits = new Set<string>()
  const untilFolderAnswers = askFoldersOnce()
  // With each message it hears what has changed by then; a summary says nothing of it.
  const last = records.findLast(({ subtype = '' }) => ['turn_context', 'compaction'].includes(subtype))
  const toldAt = last?.subtype === 'turn_context' ? Date.parse(last.timestamp) : 0
  let { cwd } = session
  for (const { subtype, systemPayload, message, timestamp, toolCallResult } of records) {
    // The same name meant another file where the session worked before.
    if (subtype === 'session_place') cwd = String(systemPayload?.cwd)
    // What was told after a summary holds also for what was read before it.
    if (subtype === 'compaction') (toldAt === 0 ? forgetContents : forgetLines)(session)
    for (const { functionCall: call, functionResponse: result } of message?.parts ?? []) {
      const named = call && ['read_file', 'write_file', 'edit'].includes(call.name) && call.args.path
      if (typeof named === 'string') paths.set(call!.id, expandPath(named, cwd))
      if (call?.name === 'edit') edits.add(call.id)
      const path = result && toolCallResult?.status === 'completed' && paths.get(result.id)
      if (!path) continue
      let stats: Stats | undefined
      try {
        await untilFolderAnswers(path)
        stats = statSync(path, { throwIfNoEntry: false })
      } catch {
        // What can't be looked at now, the agent has to read again.
        continue
      }
      // Another file that was moved here may be older. Records know whole milliseconds only.
      const changedAt = stats ? Math.floor(Math.max(stats.mtimeMs, stats.ctimeMs)) : 0
      const isChanged = changedAt > Date.parse(timestamp)
      const toldStamp = stats && changedAt <= toldAt ? toStamp(stats) : undefined
      if (edits.has(result.id)) {
        if (!isChanged || toldStamp) noteChange(session, path)
      } else if (isChanged) noteFile(session, path, { stamp: 'changed', lines: NO_LINES, toldStamp })
      else noteFile(session, path, { lines: linesOfPassage(result.response.output ?? '') })
    }
  }
}
