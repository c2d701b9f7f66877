import { decodeText } from '@lumet/core/decode-text'
import { readRegularFileSync } from '@lumet/shared/utils/regular-files'
import { expandPath } from '@lumet/shared/utils/paths'
import * as z from 'zod'
import { isAsSeen, noteFile } from './seen-files'
import { defineTool } from './tool'
import { writeText } from './write-text'

interface Edit {
  path: string
  old_text: string
  new_text: string
  replace_all?: boolean
}

/** Models end lines with a mere line feed. A file in which all end as on Windows keeps that. */
function fitLineEnds(text: string, file: string): string {
  const isWindows = file.includes('\r\n') && !/(?<!\r)\n/.test(file)
  return isWindows ? text.replace(/(?<!\r)\n/g, '\r\n') : text
}

function applyEdit({ path, old_text, new_text, replace_all }: Edit, cwd: string) {
  const fullPath = expandPath(path, cwd)
  const before = decodeText(readRegularFileSync(fullPath))
  const pieces = before.split(fitLineEnds(old_text, before))
  const count = pieces.length - 1
  if (count === 0) throw new Error(`${path} does not contain the text to replace. Read the file again.`)
  if (count > 1 && !replace_all)
    throw new Error(
      `${path} contains the text ${count} times. Give more of its surroundings, or set replace_all.`,
    )
  return { fullPath, before, after: pieces.join(fitLineEnds(new_text, before)), count }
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
  preview: (edit, { cwd }) => {
    const { fullPath, before, after } = applyEdit(edit, cwd)
    return [{ type: 'diff', path: fullPath, oldText: before, newText: after }]
  },
  async run(edit, { session }) {
    const { fullPath, after, count } = applyEdit(edit, session.cwd)
    const isKnown = isAsSeen(session, fullPath)
    writeText(fullPath, after, session.cwd)
    if (isKnown) noteFile(session, fullPath)
    return count === 1 ? `Changed ${edit.path}` : `Changed ${edit.path} in ${count} places`
  },
})
