import { decodeText } from '@lumet/core/decode-text'
import { isPdf } from '@lumet/shared/tool-results/binary-content'
import { askWorker } from '@lumet/shared/utils/ask-worker'
import { readRegularFile } from '@lumet/shared/utils/regular-files'
import { expandPath } from '@lumet/shared/utils/paths'
import { stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import * as z from 'zod'
import type { ReadAnswer, ReadRequest } from './read-worker'
import { noteFile } from './seen-files'
import { MAX_LINES, showPassage } from './show-passage'
import { defineTool } from './tool'

/** To decode a larger file takes seconds, in which no other session could go on. */
const LARGE_FILE_BYTES = 10 * 1024 * 1024
/** No text of this program can be longer. */
const MAX_FILE_BYTES = 500 * 1024 * 1024
const WORKER_LIMITS = { timeLimitMs: 60_000, memoryLimitMb: 1024 }

async function readAside(request: ReadRequest): Promise<string> {
  const program = join(dirname(process.argv[1] ?? ''), 'read-worker.js')
  const answer = await askWorker<ReadAnswer>(program, request, WORKER_LIMITS)
  if ('error' in answer) throw new Error(answer.error)
  return answer.text
}

export const readFileTool = defineTool({
  name: 'read_file',
  kind: 'read',
  ruleNames: ['Read'],
  description: 'Reads a text file, or the text of a PDF. Long files come in pieces: read on with `offset`.',
  args: z.object({
    path: z.string().describe('Path of the file, absolute or relative to the working folder'),
    offset: z.number().int().min(1).optional().describe('First line to read, counted from 1'),
    limit: z.number().int().min(1).optional().describe(`Number of lines, at most ${MAX_LINES}`),
  }),
  title: ({ path }) => path,
  target: ({ path }, cwd) => expandPath(path, cwd),
  async run(passage, { session }) {
    const fullPath = expandPath(passage.path, session.cwd)
    noteFile(session, fullPath)
    const { size } = await stat(fullPath)
    if (size > MAX_FILE_BYTES)
      throw new Error(`${passage.path} is too large. Take the part that you need with a command.`)
    if (size > LARGE_FILE_BYTES) return readAside({ fullPath, passage })
    const bytes = await readRegularFile(fullPath)
    return isPdf(bytes) ? readAside({ fullPath, passage }) : showPassage(decodeText(bytes), passage)
  },
})
