import { relative } from 'node:path'
import { expandPath, isPathInsideOrEqual, normalizePath } from '@lumet/shared/utils/paths'
import * as z from 'zod'
import { runRipgrep } from './ripgrep'
import { defineTool } from './tool'

/** A pattern with a slash counts from the folder in which the search begins, one without fits anywhere. */
export function patternBelow(folder: string, pattern: string): string {
  if (!pattern.includes('/')) return pattern
  const plain = normalizePath(folder).replace(/[*?{}[]/g, '[$&]')
  return `/${plain}/${pattern.replace(/^\//, '')}`
}

export const globTool = defineTool({
  name: 'glob',
  kind: 'search',
  ruleNames: ['Glob'],
  description:
    'Finds files by their names, such as "*.ts" or "src/**/*.test.ts". Ignored files are left out. ' +
    'Paths are given from the working folder on.',
  args: z.object({
    pattern: z.string(),
    path: z.string().default('.').describe('Folder to search in'),
  }),
  title: ({ pattern }) => pattern,
  target: ({ path }, cwd) => expandPath(path, cwd),
  async run({ pattern, path }, { session, signal }) {
    const folder = expandPath(path, session.cwd)
    // Ignored paths are named from the working folder, so the search begins there wherever it can.
    const isInside = isPathInsideOrEqual(session.cwd, folder)
    const base = isInside ? relative(session.cwd, folder) : ''
    const found = await runRipgrep({
      options: ['--files', '--sort=path', `--glob=${base ? patternBelow(base, pattern) : pattern}`],
      paths: isInside ? (base ? ['--', base] : []) : ['--', folder],
      cwd: isInside ? session.cwd : folder,
      signal,
    })
    return found.trimEnd() || 'No files found.'
  },
})
