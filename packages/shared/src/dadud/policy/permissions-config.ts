/*
 * Builds the permissions that hold for a workspace by merging the app's defaults, the workspace's
 * file and those of its active sources. Parsed files are cached by path and merged results by
 * workspace, held-back state and source list. Invalidating one file drops its parsed content and
 * all merged results, and the next call reads again what is missing.
 */
import { debug } from '@lumet/core/scoped-logger'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { isContentHeldBack } from '../../config/workspaces/brought-content'
import { getHomeConfigDir } from '../../config/user-folder'
import { SOURCE_SLUG_REGEX } from '../../sources/source-slug'
import { readRegularFileSync } from '../../utils/regular-files'
import { mergePermissions, type MergedPermissionsConfig, type PermissionLayer } from './merged-permissions'
import {
  getAppPermissionsDir,
  getSourcePermissionsPath,
  getWorkspacePermissionsPath,
  parsePermissionsJson,
  type ParsedPermissionsConfig,
} from './permission-file'

export interface PermissionsContext {
  workspaceRootPath: string
  activeSourceSlugs?: readonly string[]
}

const getDefaultPath = () => join(getAppPermissionsDir(), 'default.json')

/** Keeps what was read of permission files until the config watcher, or whoever wrote one, says it changed. */
class PermissionsConfigCache {
  private readonly files = new Map<string, ParsedPermissionsConfig | null>()
  /**
   * Callers with the same key get the same object, so a change made to it by one would reach the
   * others.
   */
  private readonly merged = new Map<string, MergedPermissionsConfig>()

  /** Of the app, the workspace and its active sources, in this order. */
  getMergedConfig({
    workspaceRootPath,
    activeSourceSlugs = [],
  }: PermissionsContext): MergedPermissionsConfig {
    // Asked on every call, before the cache: while the workspace's content is held back, only the
    // app's defaults count.
    const isHeldBack = isContentHeldBack(workspaceRootPath)
    const slugs = [...new Set(isHeldBack ? [] : activeSourceSlugs)]
      .filter((slug) => SOURCE_SLUG_REGEX.test(slug))
      .sort()
    // The slugs are unique and sorted by now: linear, github, linear in /w gives
    // '/w::false::github,linear'.
    const key = `${workspaceRootPath}::${isHeldBack}::${slugs.join(',')}`
    const known = this.merged.get(key)
    if (known) return known
    const workspacePath = getWorkspacePermissionsPath(workspaceRootPath)
    const layers: { path: string; sourceSlug?: string }[] = [
      { path: getDefaultPath() },
      ...(isHeldBack ? [] : [{ path: workspacePath }]),
      ...slugs.map((slug) => ({ path: getSourcePermissionsPath(workspaceRootPath, slug), sourceSlug: slug })),
    ]
    const files = layers.map(({ path, sourceSlug }) => ({ file: this.read(path), sourceSlug }))
    const merged = mergePermissions(
      files.flatMap(({ file, sourceSlug }): PermissionLayer[] => (file ? [{ file, sourceSlug }] : [])),
      {
        workspacePath,
        appDefaultPath: getDefaultPath(),
        docsPath: join(getHomeConfigDir(), 'docs', 'permissions.md'),
      },
    )
    // `undefined` marks a file that failed to load, `null` one that doesn't exist. After a failure
    // the result serves this call only, so that the next one tries again.
    if (files.every(({ file }) => file !== undefined)) this.merged.set(key, merged)
    return merged
  }

  invalidateDefaults(): void {
    this.forget(getDefaultPath())
  }

  invalidateWorkspace(workspaceRoot: string): void {
    this.forget(getWorkspacePermissionsPath(workspaceRoot))
  }

  invalidateSource(workspaceRoot: string, sourceSlug: string): void {
    this.forget(getSourcePermissionsPath(workspaceRoot, sourceSlug))
  }

  private forget(path: string): void {
    this.files.delete(path)
    // The defaults are part of every merged result and a workspace file of many, so all are
    // dropped instead of searching for those affected.
    this.merged.clear()
  }

  /** A missing file is remembered as well; one that can't be read just now is read again next time. */
  private read(path: string): ParsedPermissionsConfig | null | undefined {
    const known = this.files.get(path)
    // `null` is a known answer, too, so a test for truthiness would look for a missing file each
    // time.
    if (known !== undefined) return known
    let config: ParsedPermissionsConfig | null = null
    try {
      if (existsSync(path)) config = parsePermissionsJson(readRegularFileSync(path).toString())
    } catch (error) {
      debug(`[Permissions] Error loading ${path}:`, error)
      // Nothing is stored here, for a parse error just as for a failed read.
      return undefined
    }
    this.files.set(path, config)
    return config
  }
}

export const permissionsConfigCache = new PermissionsConfigCache()
