import { untilAnswering } from '@lumet/shared/utils/answering-paths'
import { expandPath } from '@lumet/shared/utils/paths'
import { stat } from 'node:fs/promises'
import { isOlderThanEngineSession } from '../engine-sessions/own-messages'
import { getWorkingFolder, type ManagedSession } from '../managed-session'
import { findHeardQuestion } from './describe-turn'

/** The agent no longer goes by a copy of these, and hears from the engine when others change them. */
function listFilesSeen(managed: ManagedSession): string[] {
  return managed.messages.flatMap((message) => {
    const { toolName = '', toolInput, isError } = message
    const path = toolInput?.path
    const isSeen = ['Read', 'Write'].includes(toolName) && !isError && typeof path === 'string'
    return isSeen && !isOlderThanEngineSession(managed, message)
      ? [expandPath(path, getWorkingFolder(managed))]
      : []
  })
}

/**
 * Files that have changed since the user attached them last: the agent has read a copy, and would answer by that. Each
 * change is told once.
 */
export async function findOutdatedCopies(managed: ManagedSession): Promise<string[]> {
  const attached = new Map<string, number>()
  for (const { attachments = [] } of managed.messages)
    for (const { ownPath, ownModifiedAt } of attachments)
      if (ownPath && ownModifiedAt) attached.set(ownPath, ownModifiedAt)
  for (const path of listFilesSeen(managed)) attached.delete(path)
  const toldAt = findHeardQuestion(managed)?.timestamp ?? 0
  const found = await Promise.all(
    [...attached].map(async ([path, modifiedAt]) => {
      try {
        await untilAnswering(path)
        const { mtimeMs, ctimeMs } = await stat(path)
        // Another file that was moved here may be older.
        return mtimeMs === modifiedAt || Math.max(mtimeMs, ctimeMs) < toldAt ? [] : [path]
      } catch {
        // Of a file that is gone, the copy is all there is.
        return []
      }
    }),
  )
  return found.flat()
}
