/*
 * Reads what lies in a session's folder: the tree of files for display, and the notes kept in
 * `notes.md`. The scan calls itself for each subfolder and leaves out what it can't read, whereas
 * the notes functions let such failures through.
 */
import { attachmentName } from '@lumet/core/attachment-name'
import { compareNames } from '@lumet/shared/i18n/compare-names'
import { isMissingFileError } from '@lumet/shared/utils/stored-json'
import { readRegularFile } from '@lumet/shared/utils/regular-files'
import { mkdirSync } from 'node:fs'
import { readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { SessionFile } from '@lumet/shared/protocol/session-requests'
import { atomicWriteFileSync } from '@lumet/shared/utils/json-files'

/** Everything that the agent and the user put there; what can't be read is left out. */
export async function scanSessionDirectory(folder: string): Promise<SessionFile[]> {
  // A failure here rejects the call. For a subfolder the level above catches it and drops just
  // that folder.
  const entries = await readdir(folder, { withFileTypes: true })
  const files = await Promise.all(
    entries
      .filter(({ name }) => name !== 'session.jsonl' && !name.startsWith('.'))
      .map(async (entry): Promise<SessionFile | null> => {
        const { name } = entry
        const path = join(folder, name)
        try {
          // A symbolic link is no directory here, even if it points to one, so the scan can't run
          // in circles. A dangling link makes `stat` fail and is left out.
          if (!entry.isDirectory()) return { name, path, type: 'file', size: (await stat(path)).size }
          const children = await scanSessionDirectory(path)
          // Folders without anything to show vanish, and so does a parent that holds only such
          // folders.
          return children.length > 0 ? { name, path, type: 'directory', children } : null
        } catch {
          return null
        }
      }),
  )
  return files.filter((file) => file !== null).sort(compareFiles)
}

function compareFiles(a: SessionFile, b: SessionFile): number {
  if (a.type !== b.type) return a.type === 'directory' ? -1 : 1
  // By what people read of them.
  return compareNames(attachmentName(a.name), attachmentName(b.name))
}

/** Fails when there are notes that can't be read, or the next save would erase them. */
export async function readSessionNotes(folder: string): Promise<string> {
  try {
    return (await readRegularFile(join(folder, 'notes.md'))).toString()
  } catch (error) {
    // Only a missing file means that there are no notes yet.
    if (isMissingFileError(error)) return ''
    throw error
  }
}

export function writeSessionNotes(folder: string, content: string): void {
  mkdirSync(folder, { recursive: true })
  atomicWriteFileSync(join(folder, 'notes.md'), content)
}
