import { isOwnNote } from './auto-memory'
import { contextRecord } from './sessions/chat-messages'
import type { EngineSession } from './sessions/session'
import { takeChangedFiles } from './tools/seen-files'
import type { Turn } from './turn'

/** A checkout may change hundreds. */
const MAX_NAMED_FILES = 20

/** Else an answer would rest on what the agent has read before the user corrected it. */
async function describeChangedFiles(session: EngineSession): Promise<string> {
  const changed = await takeChangedFiles(session)
  const paths = changed.filter((path) => !isOwnNote(path, session.cwd)).map((path) => JSON.stringify(path))
  if (paths.length === 0) return ''
  const named = paths.slice(-MAX_NAMED_FILES).join(', ')
  const others = paths.length - MAX_NAMED_FILES
  return `These files have changed since you last read or wrote them. Read again what your answer or work rests on: ${named}${others > 0 ? ` and ${others} others that you have read or written` : ''}`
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
