/*
 * Loads and saves the permission file of a workspace or of one of its sources, entry by entry as
 * the user wrote it. Both loaders check the stored JSON against the schema; both savers write
 * first and then drop that path from the shared cache, so that the next merged config is built
 * from the new content.
 */
import { isRecord } from '@lumet/core/is-record'
import { mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import { loadStoredJson, replaceStoredJson } from '../../utils/stored-json'
import {
  getSourcePermissionsPath,
  getWorkspacePermissionsPath,
  PermissionsConfigSchema,
  type PermissionsConfigFile,
} from './permission-file'
import { permissionsConfigCache } from './permissions-config'

// For editors of permission files: these keep entries as they are written, with their comments.

export function loadRawWorkspacePermissions(workspaceRoot: string): PermissionsConfigFile | null {
  return loadRaw(getWorkspacePermissionsPath(workspaceRoot))
}

export function loadRawSourcePermissions(workspaceRoot: string, slug: string): PermissionsConfigFile | null {
  return loadRaw(getSourcePermissionsPath(workspaceRoot, slug))
}

export function saveWorkspacePermissions(workspaceRoot: string, file: PermissionsConfigFile): void {
  save(getWorkspacePermissionsPath(workspaceRoot), file)
  // If the write throws, this line isn't reached, and the config merged from the old file stays in
  // use.
  permissionsConfigCache.invalidateWorkspace(workspaceRoot)
}

export function saveSourcePermissions(
  workspaceRoot: string,
  slug: string,
  file: PermissionsConfigFile,
): void {
  save(getSourcePermissionsPath(workspaceRoot, slug), file)
  permissionsConfigCache.invalidateSource(workspaceRoot, slug)
}

/** Null when there is none, or one that allows nothing because of a mistake in it. */
function loadRaw(path: string): PermissionsConfigFile | null {
  const file = loadStoredJson<unknown>(path, isRecord)
  return PermissionsConfigSchema.safeParse(file).data ?? null
}

function save(path: string, file: PermissionsConfigFile): void {
  // A source may be saved before its folder exists; with `recursive`, missing parents are made as
  // well, and a folder that is already there is no error.
  mkdirSync(dirname(path), { recursive: true })
  replaceStoredJson(path, `${JSON.stringify(file, null, 2)}\n`, isRecord)
}
