/*
 * Creates a text file or replaces a whole one, and refuses where text would be lost that the
 * session does not know. `preview` and `run` both check that the file is still as the session last
 * saw it, and `run` also wants it read whole unless the call is confirmed. Both rely on the
 * session's notes of seen files, which `run` renews after it has written.
 */
import { fitLineEnds } from '@lumet/core/fit-line-ends'
import { expandPath } from '@lumet/shared/utils/paths'
import { existsSync, statSync } from 'node:fs'
import * as z from 'zod'
import type { EngineSession } from '../sessions/session'
import { isLargeFile } from './large-files'
import { isAsSeen, isFileSeen, isKnownWhole, noteFile } from './seen-files'
import { NO_LINES } from './show-passage'
import { defineTool } from './tool'
import { readIfExists, writeText } from './write-text'

function checkAsSeen(session: EngineSession, path: string): void {
  if (!isAsSeen(session, expandPath(path, session.cwd)))
    throw new Error(`${path} was changed since you last saw it. Read it again, so that no change is lost.`)
}

function checkKnown(session: EngineSession, path: string): void {
  const fullPath = expandPath(path, session.cwd)
  const stats = statSync(fullPath, { throwIfNoEntry: false })
  // A file that is missing or empty has no text to lose.
  if (!stats?.isFile() || stats.size === 0 || isKnownWhole(session, fullPath)) return
  throw new Error(
    `${path} holds text that you have not read with \`read_file\`, and it would be lost. Read the file to its end first, or change a part of it with \`edit\`. One that can't be read whole you can move to another name.`,
  )
}

/** Nobody compares more with it, and to decode it would hold up all sessions. */
const readOldText = (path: string) => (isLargeFile(path) ? '' : readIfExists(path))

export const writeFileTool = defineTool({
  name: 'write_file',
  kind: 'edit',
  ruleNames: ['Write', 'Edit'],
  description:
    'Writes a whole text file, in place of an existing one that you have read to its end. To change a part of a file, use `edit`.',
  args: z.object({
    path: z.string().describe('Path of the file, absolute or relative to the working folder'),
    content: z.string(),
  }),
  title: ({ path }) => path,
  target: ({ path }, cwd) => expandPath(path, cwd),
  preview: ({ path, content }, session) => {
    const fullPath = expandPath(path, session.cwd)
    // The user agrees to replace what is shown, and nothing that others write until then.
    if (!isFileSeen(session, fullPath)) noteFile(session, fullPath, { lines: NO_LINES })
    // Nobody should have to agree to what would be refused then.
    checkAsSeen(session, path)
    const oldText = readOldText(fullPath)
    // Line ends are fitted here as in `run`, so that the diff shows what will be written.
    return [{ type: 'diff', path: fullPath, oldText, newText: fitLineEnds(content, oldText ?? '') }]
  },
  async run({ path, content }, { session, isConfirmed }) {
    const fullPath = expandPath(path, session.cwd)
    checkAsSeen(session, path)
    if (!isConfirmed) checkKnown(session, path)
    // Asked before the write, after which the file would exist in either case.
    const isNew = !existsSync(fullPath)
    writeText(fullPath, fitLineEnds(content, readOldText(fullPath) ?? ''), session.cwd)
    // Without this note, the tool's own change would look like somebody else's at the next call.
    noteFile(session, fullPath)
    return `${isNew ? 'Created' : 'Replaced'} ${fullPath}`
  },
})
