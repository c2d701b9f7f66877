import type { Message } from '@lumet/shared/sessions/message-types'
import { untilAnswering } from '@lumet/shared/utils/answering-paths'
import { stat } from 'node:fs/promises'

/** Files that have changed since the user attached them last: the agent has read a copy, and would answer by that. */
export async function findOutdatedCopies(messages: readonly Message[]): Promise<string[]> {
  const attached = new Map<string, number>()
  for (const { ownPath, ownModifiedAt } of messages.flatMap(({ attachments = [] }) => attachments))
    if (ownPath && ownModifiedAt) attached.set(ownPath, ownModifiedAt)
  const found = await Promise.all(
    [...attached].map(async ([path, modifiedAt]) => {
      try {
        await untilAnswering(path)
        const { mtimeMs } = await stat(path)
        return mtimeMs === modifiedAt ? [] : [path]
      } catch {
        // Of a file that is gone, the copy is all there is.
        return []
      }
    }),
  )
  return found.flat()
}
