import { expandPath } from '@lumet/shared/utils/paths'
import { z } from 'zod'
import { runRipgrep } from './ripgrep'
import { defineTool } from './tool'

export const globTool = defineTool({
  name: 'glob',
  kind: 'search',
  ruleNames: ['Glob'],
  description:
    'Finds files by their names, such as "*.ts" or "src/**/*.test.ts". Ignored files are left out.',
  args: z.object({
    pattern: z.string(),
    path: z.string().default('.').describe('Folder to search in'),
  }),
  title: ({ pattern }) => pattern,
  target: ({ path }, cwd) => expandPath(path, cwd),
  async run({ pattern, path }, { session, signal }) {
    const folder = expandPath(path, session.cwd)
    const found = await runRipgrep(['--files', '--sort=path', `--glob=${pattern}`], folder, signal)
    return found.trimEnd() || 'No files found.'
  },
})
