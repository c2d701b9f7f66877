import { decodeText } from '@lumet/core/decode-text'
import { isPdf } from '@lumet/shared/tool-results/binary-content'
import { readRegularFile } from '@lumet/shared/utils/regular-files'
import { expandPath } from '@lumet/shared/utils/paths'
import * as z from 'zod'
import { isLargeFile, workAside } from './large-files'
import { hideLoginsInFile } from './hidden-logins'
import type { ReadAnswer, ReadRequest } from './read-worker'
import { noteFile, stampOf } from './seen-files'
import { linesOfPassage, MAX_LINES, showPassage, type Passage } from './show-passage'
import { defineTool } from './tool'

async function readAside(request: ReadRequest): Promise<string> {
  return (await workAside<ReadAnswer>('read-worker', request.fullPath, request)).text
}

async function readPassage(fullPath: string, passage: Passage): Promise<string> {
  if (isLargeFile(fullPath)) return readAside({ fullPath, passage })
  const bytes = await readRegularFile(fullPath)
  if (isPdf(bytes)) return readAside({ fullPath, passage })
  return showPassage(hideLoginsInFile(decodeText(bytes), fullPath), passage)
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
    const stamp = stampOf(fullPath)
    const text = await readPassage(fullPath, passage)
    noteFile(session, fullPath, { stamp, lines: linesOfPassage(text) })
    return text
  },
})
