import { readNamedFile } from '@lumet/core/named-file'
import { listShownFiles } from '@lumet/core/shown-files'
import type { EventOf } from '@lumet/shared/protocol/session-events'
import type { ShownFile } from '@lumet/shared/sessions/message-types'
import { getSessionPath } from '@lumet/shared/sessions/session-folders'
import { checkRegularFile } from '@lumet/shared/utils/regular-files'
import { getWorkspaceAllowedDirs, validateFilePath } from '../../handlers/file-path-guard'
import { copyShownFile } from '../../services/shown-files'
import { applyEvent } from '../event-push'
import { getWorkingFolder, type ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'

/** Lets an answer go on showing its files as they are now. Without a copy, it shows what has their names later. */
export async function keepShownFiles(
  context: SessionContext,
  managed: ManagedSession,
  { messageId, text }: EventOf<'text_complete'>,
): Promise<void> {
  const agent = managed.dadud
  const named = listShownFiles(text)
  if (named.length === 0) return
  try {
    const shownFiles: ShownFile[] = []
    const folder = getSessionPath(managed.workspace.rootPath, managed.id)
    const folders = [folder, getWorkingFolder(managed)]
    const allowed = getWorkspaceAllowedDirs(managed.workspace.id)
    // One after another: together, a folder of photos could fill the memory.
    for (const [place, { name, isPicture }] of named.entries()) {
      try {
        const places = isPicture ? folders.toReversed() : folders
        const { path, value: realPath } = await readNamedFile(name, places, async (each) => {
          const real = await validateFilePath(each, allowed)
          await checkRegularFile(real)
          return real
        })
        // From the copy, it could read what its user keeps from it.
        if (!(await agent?.mayReadFile?.(path))) throw new Error('The agent may not read it')
        shownFiles.push({ place, ...(await copyShownFile(path, realPath, folder)) })
      } catch (error) {
        context.log.debug(`No copy is kept of ${name}, which an answer shows:`, error)
      }
    }
    if (shownFiles.length === 0 || managed.isDeleted) return
    await context.operations.ensureMessagesLoaded(managed)
    applyEvent(context, managed, { type: 'shown_files_kept', messageId, shownFiles })
    context.persist(managed)
  } catch (error) {
    context.log.warn(`The files that an answer of session ${managed.id} shows are not kept:`, error)
  }
}
