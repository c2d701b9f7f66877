/*
 * Offers the model the edit tool and keeps the session's record of what it has seen in step with
 * the change. Both the preview and the run go through changeFile, which edits small files right
 * here and leaves large ones to a worker. The run asks what was known before it writes, and
 * records the new state after.
 */
import { expandPath } from '@lumet/shared/utils/paths'
import * as z from 'zod'
import { editFile, type EditRequest } from './edit-file'
import type { EditAnswer } from './edit-worker'
import { isLargeFile, workAside } from './large-files'
import { isAsSeen, isChangeKnown, isKnownWhole, noteChange, noteFile } from './seen-files'
import { ALL_LINES, NO_LINES } from './show-passage'
import { defineTool } from './tool'

async function changeFile(request: EditRequest, signal?: AbortSignal): Promise<number> {
  const fullPath = expandPath(request.edit.path, request.cwd)
  if (!isLargeFile(fullPath)) return editFile(request)
  // Shared memory stays the same for both threads; an ordinary array would be copied, and the
  // worker would never see the 1.
  const stop = new Int32Array(new SharedArrayBuffer(Int32Array.BYTES_PER_ELEMENT))
  const onAbort = () => Atomics.store(stop, 0, 1)
  // A signal that was aborted earlier doesn't fire again, so the listener alone would miss it.
  signal?.throwIfAborted()
  signal?.addEventListener('abort', onAbort)
  try {
    return (await workAside<EditAnswer>('edit-worker', fullPath, { ...request, stop })).count
  } finally {
    // The signal may outlive this edit.
    signal?.removeEventListener('abort', onAbort)
  }
}

export const editTool = defineTool({
  name: 'edit',
  kind: 'edit',
  ruleNames: ['Edit', 'Write'],
  description:
    'Replaces a piece of text in a file. The old text must stand in the file exactly so, and only once.',
  args: z.object({
    path: z.string().describe('Path of the file, absolute or relative to the working folder'),
    old_text: z.string().min(1),
    new_text: z.string(),
    replace_all: z.boolean().optional().describe('Replace every occurrence'),
  }),
  title: ({ path }) => path,
  target: ({ path }, cwd) => expandPath(path, cwd),
  async preview(edit, { cwd }) {
    // Nobody should have to agree to what would be refused then.
    await changeFile({ edit, cwd, isTrial: true })
    const { path, old_text, new_text } = edit
    return [{ type: 'diff', path: expandPath(path, cwd), oldText: old_text, newText: new_text }]
  },
  async run(edit, { session, signal }) {
    const fullPath = expandPath(edit.path, session.cwd)
    // Both questions must come before the change, after which the file differs from what was seen
    // through this very edit.
    const wasAsSeen = isAsSeen(session, fullPath)
    const wasKnown = isChangeKnown(session, fullPath)
    const count = await changeFile({ edit, cwd: session.cwd }, signal)
    // Of a file that was read in part, the lines may have moved.
    const lines = isKnownWhole(session, fullPath) ? ALL_LINES : NO_LINES
    if (wasAsSeen) noteFile(session, fullPath, { lines })
    else noteChange(session, fullPath)
    const done = count === 1 ? `Changed ${edit.path}` : `Changed ${edit.path} in ${count} places`
    // The edit itself worked in either case; the addition only warns that the model's picture of
    // the rest is out of date.
    return wasKnown
      ? done
      : `${done}. Something else in it has changed since you last read it: read it again.`
  },
})
