/*
 * Defines a tool that gives the names directly inside one folder as sorted lines; a failing
 * `readdir` rejects the call.
 */
import { readdir } from 'node:fs/promises'
import { expandPath } from '@lumet/shared/utils/paths'
import * as z from 'zod'
import { defineTool } from './tool'

export const listDirectoryTool = defineTool({
  name: 'list_directory',
  kind: 'read',
  ruleNames: ['LS', 'Read'],
  description: 'Lists the files and folders directly inside a folder. Folders end in "/".',
  args: z.object({
    path: z.string().default('.').describe('Path of the folder, absolute or relative to the working folder'),
  }),
  title: ({ path }) => path,
  target: ({ path }, cwd) => expandPath(path, cwd),
  async run({ path }, { session }) {
    const entries = await readdir(expandPath(path, session.cwd), { withFileTypes: true })
    // A link to a folder gets no slash, since `isDirectory()` looks at the link itself.
    const names = entries.map((entry) => (entry.isDirectory() ? `${entry.name}/` : entry.name))
    // Sorted by character code, so "Zoo" comes before "apple".
    return names.length > 0 ? names.sort().join('\n') : 'The folder is empty.'
  },
})
