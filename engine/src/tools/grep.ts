import { expandPath } from '@lumet/shared/utils/paths'
import * as z from 'zod'
import { runRipgrep } from './ripgrep'
import { defineTool } from './tool'

export const grepTool = defineTool({
  name: 'grep',
  kind: 'search',
  ruleNames: ['Grep'],
  description: 'Searches the contents of files for a regular expression. Gives file, line number and line.',
  args: z.object({
    pattern: z.string().describe('Regular expression'),
    path: z.string().default('.').describe('File or folder to search in'),
    glob: z.string().optional().describe('Only files with such names, such as "*.sql"'),
    ignore_case: z.boolean().optional(),
  }),
  title: ({ pattern }) => pattern,
  target: ({ path }, cwd) => expandPath(path, cwd),
  async run({ pattern, path, glob, ignore_case }, { session, signal }) {
    const options = [
      '--line-number',
      '--no-heading',
      '--with-filename',
      '--sort=path',
      '--max-columns=500',
      '--max-columns-preview',
      ...(glob ? [`--glob=${glob}`] : []),
      ...(ignore_case ? ['--ignore-case'] : []),
      `--regexp=${pattern}`,
    ]
    const paths = ['--', path === '.' ? './' : expandPath(path, session.cwd)]
    const found = await runRipgrep({ options, paths, cwd: session.cwd, signal })
    return found.trimEnd() || 'Nothing found.'
  },
})
