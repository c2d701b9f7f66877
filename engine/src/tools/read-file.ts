import { cutText } from '@lumet/core/cut-text'
import { decodeText } from '@lumet/core/decode-text'
import { askWorker } from '@lumet/shared/utils/ask-worker'
import { readRegularFile } from '@lumet/shared/utils/regular-files'
import { expandPath } from '@lumet/shared/utils/paths'
import { dirname, join } from 'node:path'
import * as z from 'zod'
import { MAX_RESULT_LENGTH } from '../shorten-text'
import type { PdfAnswer } from './pdf-worker'
import { noteFile } from './seen-files'
import { defineTool } from './tool'

const MAX_LINES = 2000
const PDF_LIMITS = { timeLimitMs: 60_000, memoryLimitMb: 1024 }

async function readText(path: string): Promise<string> {
  const bytes = await readRegularFile(path)
  if (!bytes.subarray(0, 5).equals(Buffer.from('%PDF-'))) return decodeText(bytes)
  const program = join(dirname(process.argv[1] ?? ''), 'pdf-worker.js')
  const answer = await askWorker<PdfAnswer>(program, path, PDF_LIMITS)
  if ('error' in answer) throw new Error(`The PDF can't be read: ${answer.error}`)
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
  async run({ path, offset = 1, limit = MAX_LINES }, { session }) {
    const fullPath = expandPath(path, session.cwd)
    noteFile(session, fullPath)
    const content = await readText(fullPath)
    if (content.includes('\0')) throw new Error(`${path} is not a text file`)
    const lines = content.split('\n')
    if (offset > lines.length) throw new Error(`${path} has only ${lines.length} lines`)

    let end = Math.min(offset - 1 + Math.min(limit, MAX_LINES), lines.length)
    let text = lines.slice(offset - 1, end).join('\n')
    while (text.length > MAX_RESULT_LENGTH && end > offset) {
      end = offset + Math.floor((end - offset) / 2)
      text = lines.slice(offset - 1, end).join('\n')
    }
    if (text.length > MAX_RESULT_LENGTH) {
      // As it stands in the file: a list of records would be cut like the answer of a server.
      const shown = cutText(text, MAX_RESULT_LENGTH - 200)
      return `${shown}\n\n[Line ${offset} of ${lines.length}: ${shown.length} of its ${text.length} characters]`
    }
    if (offset === 1 && end === lines.length) return text
    return `${text}\n\n[Lines ${offset} to ${end} of ${lines.length}]`
  },
})
