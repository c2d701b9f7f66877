import { followLinks } from '@lumet/shared/utils/path-containment'
import { isOwnNote } from './auto-memory'
import { contextRecord } from './sessions/chat-messages'
import type { EngineSession } from './sessions/session'
import { getMemoryPaths } from './settings/memory-settings'
import { takeChangedFiles } from './tools/seen-files'
import type { Turn } from './turn'

/** A checkout may change hundreds. */
const MAX_NAMED_FILES = 20

/** Notes stand in the system prompt, as they are now. */
function isNote(path: string, { cwd }: EngineSession): boolean {
  const { userMemoryFile, projectMemoryFile } = getMemoryPaths(cwd)
  return (
    isOwnNote(path, cwd) || [userMemoryFile, projectMemoryFile].some((note) => followLinks(note) === path)
  )
}

/** Else an answer would rest on what the agent has read before the user corrected it. */
export async function describeChangedFiles(session: EngineSession): Promise<string> {
  const changed = await takeChangedFiles(session)
  const paths = changed.filter((path) => !isNote(path, session)).map((path) => JSON.stringify(path))
  if (paths.length === 0) return ''
  const named = paths.slice(-MAX_NAMED_FILES).join(', ')
  const others = paths.length - MAX_NAMED_FILES
  return `These files have changed since you last read or wrote them, maybe by commands of yours. Read again what your answer or work rests on, unless such a command has shown it to you: ${named}${others > 0 ? ` and ${others} others that you have read or written` : ''}`
}

/** Keeps beside a message of the user's what the model has to know with it. */
export async function recordContext(
  { session, transcript }: Turn,
  messageUuid: string,
  context: string,
): Promise<void> {
  const text = [context, await describeChangedFiles(session)].filter(Boolean).join('\n\n')
  if (text) transcript.append(contextRecord(messageUuid, text))
}
