import { relative, resolve } from 'node:path'
import { isPathWithinDirectory } from '@lumet/shared/utils/path-containment'
import { expandPath, isPathInsideOrEqual, normalizePath } from '@lumet/shared/utils/paths'
import { listWaysToWrite } from '@lumet/shared/utils/stored-names'
import * as z from 'zod'
import { runRipgrep } from './ripgrep'
import { defineTool } from './tool'

/** A pattern with a slash counts from the folder in which the search begins, one without fits anywhere. */
export function patternBelow(folder: string, pattern: string): string {
  if (!pattern.includes('/')) return pattern
  const plain = normalizePath(folder).replace(/[*?{}[]/g, '[$&]')
  return `/${plain}/${pattern.replace(/^\//, '')}`
}

/**
 * The folder below `start` all of whose files a pattern means. As a pattern, it would fit folders as well, and so bring
 * back what is ignored in them, such as the worktree of another branch.
 */
export function findWholeFolder(pattern: string, start: string): string | undefined {
  const name = pattern === '*' ? '' : /^(?:\.?\/)?((?:[^*?{}[\]/]+\/)*)\*\*(?:\/\*)?$/.exec(pattern)?.[1]
  if (name === undefined) return undefined
  const folder = resolve(start, name)
  // Nobody was asked about what lies elsewhere.
  return isPathWithinDirectory(folder, start) ? folder : undefined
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
    const start = expandPath(path, session.cwd)
    const whole = findWholeFolder(pattern, start)
    const folder = whole ?? start
    // Ignored paths are named from the working folder, so the search begins there wherever it can.
    const isInside = isPathInsideOrEqual(session.cwd, folder)
    const base = isInside ? relative(session.cwd, folder) : ''
    const globs = listWaysToWrite(base ? patternBelow(base, pattern) : pattern).map(
      (each) => `--glob=${each}`,
    )
    const found = await runRipgrep({
      options: ['--files', '--sort=path', ...(whole ? [] : globs)],
      paths: isInside ? (base ? ['--', base] : []) : ['--', folder],
      cwd: isInside ? session.cwd : start,
      signal,
    })
    return found.trimEnd() || 'No files found.'
  },
})
