import { homedir } from 'node:os'
import { isAbsolute, join, normalize, relative, resolve, sep } from 'node:path'

/**
 * The absolute path behind one that a user typed or a file holds: `~`, `~/...`, `$HOME` and `${HOME}` stand for the
 * home folder, and anything relative is resolved against `basePath` or the current folder. Empty stays empty.
 */
export function expandPath(path: string, basePath?: string): string {
  if (!path) return path
  const home = homedir()
  if (path === '~') return home
  if (/^~[/\\]/.test(path)) return join(home, ...path.slice(2).split(/[/\\]+/))
  const expanded = path.replace(/\$\{HOME\}|\$HOME(?=\/|$)/g, () => home)
  return normalize(isAbsolute(expanded) ? expanded : resolve(basePath || process.cwd(), expanded))
}

/** The form in which paths are stored, so that a file can move to another user's home. */
export function toPortablePath(path: string): string {
  if (!path) return path
  const normalized = normalize(path)
  const home = homedir()
  if (normalized === home) return '~'
  if (normalized.startsWith(`${home}/`) || normalized.startsWith(`${home}\\`)) {
    return `~/${normalized.slice(home.length + 1)}`
  }
  return normalized
}

export function normalizePath(path: string): string {
  return path.replaceAll('\\', '/')
}

export function normalizePathForComparison(path: string): string {
  const absolute = normalizePath(resolve(path))
  return process.platform === 'win32' ? absolute.toLowerCase() : absolute
}

/** Judges by the names alone; symbolic links are not followed. */
export function isPathInsideOrEqual(folder: string, path: string): boolean {
  const way = relative(normalizePathForComparison(folder), normalizePathForComparison(path))
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way)
}

export function pathStartsWith(path: string, folder: string): boolean {
  return isPathInsideOrEqual(folder, path)
}
