import { relative, resolve } from 'node:path'
import { isPathInsideOrEqual } from './paths'

const ABSOLUTE_PATHS = /\/(?:Users|home|var|tmp|opt|etc)[^\s:,\]})"'`]*/g
const PATH_KEYS = new Set(['file_path', 'path', 'directory', 'folder', 'source', 'destination', 'target'])

/** `./...` for a path below the working folder; any other path, the folder itself included, stays. */
export function formatSinglePathToRelative(path: string, workingFolder?: string): string {
  const base = resolve(workingFolder || process.cwd())
  const target = resolve(path)
  const way = relative(base, target)
  return way && isPathInsideOrEqual(base, target) ? `./${way}` : path
}

export function formatPathsToRelative(text: string, workingFolder?: string): string {
  return text.replace(ABSOLUTE_PATHS, (path) => formatSinglePathToRelative(path, workingFolder))
}

/** A tool's input as it is shown to people, with short paths. */
export function formatToolInputPaths<T extends Record<string, unknown> | undefined>(
  input: T,
  workingFolder?: string,
): T {
  if (!input) return input
  const entries = Object.entries(input).map(([key, value]) => {
    if (typeof value !== 'string') return [key, value]
    const isPath = PATH_KEYS.has(key) && value.startsWith('/')
    return [key, (isPath ? formatSinglePathToRelative : formatPathsToRelative)(value, workingFolder)]
  })
  return Object.fromEntries(entries) as T
}
