/*
 * Remembers which data source each workspace uses, in one JSON file in the user's config folder.
 * Lookups read that file directly, while changes read, edit and replace it under a file lock.
 * Binding a workspace also updates the guide text in its folders. The lookup for display may fall
 * back to connection settings kept elsewhere, but the one that fetches a password goes by the
 * stored binding alone.
 */
import { isRecord } from '@lumet/core/is-record'
import { getHomeConfigDir } from '@lumet/shared/config/user-folder'
import { getWorkspaceByNameOrId } from '@lumet/shared/config/workspaces/workspace-registry'
import { loadWorkspaceSources } from '@lumet/shared/sources/source-folders'
import { withFileLockSync } from '@lumet/shared/utils/file-lock'
import { readJsonFileSync } from '@lumet/shared/utils/json-files'
import { loadStoredJson, peekStoredJson, replaceStoredJson } from '@lumet/shared/utils/stored-json'
import type { TavrelDataSourceRecord } from '@lumet/shared/warehouse/data-source-types'
import { mkdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { getDataSourceWithPassword, loadDataSources, type DataSourceWithSecrets } from './data-source-store'
import { guideTargetDirs, writeGuideBlock } from './guide-files'
import { TAVREL_TOOL_GUIDE } from './tool-guide'

function filePath(): string {
  return join(getHomeConfigDir(), 'workspace_bindings.json')
}

/** The data source of each workspace, by workspace id. */
export function loadBindings(): Map<string, string> {
  return toMap(peekStoredJson<Record<string, unknown>>(filePath(), isRecord, { keepsCopy: true }))
}

/**
 * An entry whose value is not a string is dropped: {"a": "x", "b": 3} gives a map with "a" alone.
 * As changeBindings writes back what this returns, such entries also leave the file at the next
 * change.
 */
function toMap(stored: Record<string, unknown> = {}): Map<string, string> {
  const entries = Object.entries(stored)
  return new Map(entries.filter((entry): entry is [string, string] => typeof entry[1] === 'string'))
}

/**
 * The map is read inside the lock, so two changes at once cannot overwrite each other's entries.
 * The callback edits the map in place and must be synchronous: edits made after it returns are not
 * stored. If it throws, nothing is written.
 */
export function changeBindings<T>(change: (bindings: Map<string, string>) => T): T {
  const path = filePath()
  mkdirSync(dirname(path), { recursive: true })
  return withFileLockSync(path, () => {
    const bindings = toMap(loadStoredJson<Record<string, unknown>>(path, isRecord, { keepsCopy: true }))
    const result = change(bindings)
    replaceStoredJson(path, Object.fromEntries(bindings), isRecord, { keepsCopy: true })
    return result
  })
}

/** Binds a workspace to a data source, or to none, and says so in the files that the engine reads in its folders. */
export function syncTavrelSourceToWorkspace(workspaceId: string, dataSourceId: string | null): void {
  changeBindings((bindings) =>
    dataSourceId ? bindings.set(workspaceId, dataSourceId) : bindings.delete(workspaceId),
  )
  // Runs after the binding is stored, so a failure here leaves the binding in place. Without a
  // data source, the empty id itself is passed instead of the guide.
  writeGuideBlock(guideTargetDirs(workspaceId), dataSourceId && TAVREL_TOOL_GUIDE)
}

export function getBoundDataSource(workspaceId: string): string | undefined {
  return loadBindings().get(workspaceId)
}

function readServerEnv(workspaceRoot: string): Record<string, unknown> | undefined {
  const source = loadWorkspaceSources(workspaceRoot).find(
    ({ config }) => config.slug === 'tavrel' || config.provider === 'tavrel',
  )
  // Settings in the source's own config win; the settings file is read only without them. An
  // unreadable file or one of another shape counts as no settings.
  if (source?.config.mcp?.env) return source.config.mcp.env
  try {
    const settings = readJsonFileSync(join(workspaceRoot, '.orvan', 'settings.json'))
    const servers = isRecord(settings) && isRecord(settings.mcpServers) ? settings.mcpServers : {}
    return isRecord(servers.tavrel) && isRecord(servers.tavrel.env) ? servers.tavrel.env : undefined
  } catch {
    return undefined
  }
}

/** The data source that the workspace's pages show as its own; older set-ups kept the connection in other files. */
export function findShownDataSource(workspaceId: string): TavrelDataSourceRecord | null {
  const workspace = getWorkspaceByNameOrId(workspaceId)
  if (!workspace) return null
  const records = loadDataSources()
  const bound = getBoundDataSource(workspace.id)
  // A binding whose record has been deleted finds nothing here and goes on to the older settings.
  const record = records.find(({ id }) => id === bound)
  if (record) return record
  const env = readServerEnv(workspace.rootPath)
  if (!env) return null
  return (
    records.find(({ host, database }) => host === env.TAVREL_HOST && database === env.TAVREL_DATABASE) ?? null
  )
}

/** The workspace's data source with its password, for this process only. */
export async function ensureWorkspaceMcpConfig(workspaceId: string): Promise<DataSourceWithSecrets | null> {
  // An unknown workspace or one without a binding gives null; the older settings are not
  // consulted.
  const bound = getWorkspaceByNameOrId(workspaceId) && getBoundDataSource(workspaceId)
  return bound ? getDataSourceWithPassword(bound) : null
}
