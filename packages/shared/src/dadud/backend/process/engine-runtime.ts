/*
 * Finds the programs that the backend starts: the engine's CLI, a script runtime, bun and ripgrep.
 * Each lookup turns the host's folders into an ordered list of candidate paths and takes the first
 * that exists, so the order of a list is its priority. A packaged app stops at the shipped files
 * and, for the CLI, the environment's override; other runs may go on to source checkouts,
 * installed packages and the search path. Nothing is cached, and a program that is not found comes
 * back as undefined for the caller to handle.
 */
import { existsSync, readFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { resolveBinaryOnPath, withExe } from '../../../utils/find-program'
import { isFolder } from '../../../utils/regular-files'

/** The host that an engine is looked for on. */
export interface BackendHostRuntimeContext {
  appRootPath: string
  /**
   * When set, its `app` folder is one more place for a shipped CLI, and on Windows it replaces the
   * app root as the base for node and bun.
   */
  resourcesPath?: string
  isPackaged: boolean
  /**
   * Preferred over the shipped runtime, but passed over when nothing exists at the path.
   */
  nodeRuntimePath?: string
}

export interface BackendRuntimePaths {
  orvanCliPath?: string
  nodeRuntimePath?: string
}

export const ORVAN_CLI_NOT_FOUND =
  'Orvan Code CLI not found. Build the orvan-code source checkout (npm run build), ' +
  'or set ORVAN_CODE_CLI to the path of a built dist/cli.js.'

const ENGINE_PACKAGE = '@orvan-code/orvan-code'
/**
 * Tried in this order within a folder, so `dist/cli.js` wins over a `cli.js` beside it.
 */
const BUILT_CLI_FILES = ['dist/cli.js', 'cli.js', 'packages/cli/dist/index.js']
const VENDOR_CLI_FILES = BUILT_CLI_FILES.map((file) => join('vendor/orvan-code', file))
const PACKAGE_CLI_FILES = BUILT_CLI_FILES.map((file) => join('node_modules', ENGINE_PACKAGE, file))
const SEARCH_LEVELS = 10

const isWindows = process.platform === 'win32'
const under = (folder: string, files: string[]) => files.map((file) => join(folder, file))

function firstExistingPath(paths: string[]): string | undefined {
  return paths.find((path) => existsSync(path))
}

/** The folder itself, then its parents, at most `maxLevels` of them. */
function withAncestors(start: string, maxLevels: number): string[] {
  // An absolute start is needed for the walk, since `dirname` of a relative path soon ends at `.`
  // instead of the real parents.
  const folders = [resolve(start)]
  // The start is not counted as a level: with `maxLevels` 4 the list holds up to five folders.
  while (folders.length <= maxLevels) {
    const last = folders.at(-1)!
    // The root of the file system is its own parent, so the walk ends there however many levels
    // are left.
    if (dirname(last) === last) break
    folders.push(dirname(last))
  }
  return folders
}

export function resolveUpwards(start: string, relativePath: string, maxLevels = 4): string | undefined {
  return firstExistingPath(withAncestors(start, maxLevels).map((folder) => join(folder, relativePath)))
}

function isOrvanSourceRoot(folder: string): boolean {
  try {
    // A missing manifest, broken JSON or a manifest that is `null` throws here, and the folder
    // then counts as no checkout.
    const manifest = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8')) as { name?: unknown }
    return manifest.name === ENGINE_PACKAGE
  } catch {
    return false
  }
}

function orvanSourceCliCandidates(root: string): string[] {
  return under(root, BUILT_CLI_FILES)
}

/** The engine that the environment names. Only the first variable that is set counts, even when it leads nowhere. */
export function resolveOrvanCliOverride(): string | undefined {
  const { ORVAN_CODE_CLI, ORVAN_CODE_PATH, ORVAN_CODE_ROOT } = process.env
  const path = ORVAN_CODE_CLI || ORVAN_CODE_PATH || ORVAN_CODE_ROOT
  if (!path || !existsSync(path)) return undefined
  // A file is taken as it is, whatever its name; a folder must hold one of the built files, or the
  // override comes to nothing.
  return isFolder(path) ? firstExistingPath(orvanSourceCliCandidates(path)) : path
}

export function resolveOrvanSourceCliFromAncestors(
  start: string,
  maxLevels = SEARCH_LEVELS,
): { foundSourceRoot: boolean; path?: string } {
  // The nearest checkout decides. If it is not built, `path` stays undefined and checkouts further
  // up are not tried.
  const root = withAncestors(start, maxLevels).find(isOrvanSourceRoot)
  if (root === undefined) return { foundSourceRoot: false }
  return { foundSourceRoot: true, path: firstExistingPath(orvanSourceCliCandidates(root)) }
}

export function resolveOrvanCliPath(host: BackendHostRuntimeContext): string | undefined {
  const override = resolveOrvanCliOverride()
  if (override) return override

  const { appRootPath, resourcesPath } = host
  const shipped = firstExistingPath([
    ...under(appRootPath, VENDOR_CLI_FILES),
    ...under(join(appRootPath, 'apps/desktop'), VENDOR_CLI_FILES),
    ...(resourcesPath ? under(join(resourcesPath, 'app'), VENDOR_CLI_FILES) : []),
  ])
  if (host.isPackaged) return shipped

  // Whoever works on the engine wants the checkout's build or none, never silently another one.
  const checkouts = [appRootPath, process.cwd()].map((start) => resolveOrvanSourceCliFromAncestors(start))
  // A built checkout around the working directory still counts when the one around the app root is
  // not built; with both built, the app root's wins.
  const built = checkouts.find((checkout) => checkout.path)
  if (built) return built.path
  if (checkouts.some((checkout) => checkout.foundSourceRoot)) return undefined

  // The upward search takes one file name through all levels before the next, so a `dist/cli.js`
  // several folders up wins over a nearer `cli.js`.
  return (
    shipped ??
    firstExistingPath([
      ...under(appRootPath, PACKAGE_CLI_FILES),
      ...under(join(appRootPath, '../..'), PACKAGE_CLI_FILES),
    ]) ??
    PACKAGE_CLI_FILES.map((file) => resolveUpwards(appRootPath, file, SEARCH_LEVELS)).find(Boolean) ??
    resolveBinaryOnPath('orvan')
  )
}

const baseFolder = (host: BackendHostRuntimeContext) => (isWindows && host.resourcesPath) || host.appRootPath

export function resolveNodeRuntimePath(host: BackendHostRuntimeContext): string | undefined {
  const shipped = join(baseFolder(host), 'vendor/node', isWindows ? 'node.exe' : 'bin/node')
  return (
    firstExistingPath([...(host.nodeRuntimePath ? [host.nodeRuntimePath] : []), shipped]) ??
    (host.isPackaged ? undefined : resolveBinaryOnPath('node'))
  )
}

export function resolveBundledRuntimePath(host: BackendHostRuntimeContext): string | undefined {
  const shipped = join(baseFolder(host), 'vendor/bun', withExe('bun'))
  return firstExistingPath([shipped]) ?? (host.isPackaged ? undefined : resolveBinaryOnPath('bun'))
}

export function resolveRipgrepPath(host: BackendHostRuntimeContext): string | undefined {
  // A development run takes ripgrep from the search path alone, even if the vendor folder holds
  // one.
  if (!host.isPackaged) return resolveBinaryOnPath('rg')
  return firstExistingPath([join(host.appRootPath, 'vendor/ripgrep', withExe('rg'))])
}

export function resolveBackendRuntimePaths(host: BackendHostRuntimeContext): BackendRuntimePaths {
  return { orvanCliPath: resolveOrvanCliPath(host), nodeRuntimePath: resolveNodeRuntimePath(host) }
}

export function resolveBackendHostTooling(host: BackendHostRuntimeContext): { ripgrepPath?: string } {
  return { ripgrepPath: resolveRipgrepPath(host) }
}
