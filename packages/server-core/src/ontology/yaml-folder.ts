import { getWorkspaceByNameOrId } from '@lumet/shared/config/workspaces/workspace-registry'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { loadDataSources } from '../warehouse/data-source-store'
import { getModelsRoot } from '../warehouse/model-folders'
import { getBoundDataSource } from '../warehouse/workspace-bindings'

const DEFAULT = 'default'

/** Names of hosts and databases become folders; none may lead out of its place. */
export function checkFolderName(name: string): string {
  if (name === '.' || name === '..' || /[/\\:*?"<>|\0-\x1f]/.test(name)) {
    throw new Error(`${JSON.stringify(name)} can't be the name of a folder.`)
  }
  return name
}

/** The folder for the models of a workspace's server. */
function resolveOntologyHost(workspaceId: string): string {
  if (!getWorkspaceByNameOrId(workspaceId)) return DEFAULT
  const bound = getBoundDataSource(workspaceId)
  const sources = loadDataSources()
  const source = bound ? sources.find(({ id }) => id === bound) : sources[0]
  return source?.modelFolder || DEFAULT
}

export function getYamlDir(modelFolder: string, database?: string): string {
  const names = [modelFolder || DEFAULT, database || DEFAULT].map(checkFolderName)
  return join(getModelsRoot(), ...names)
}

export function resolveYamlDir(workspaceId: string, database?: string): string {
  return getYamlDir(resolveOntologyHost(workspaceId), database)
}

function listYamlDir(workspaceId: string, database?: string): string[] {
  try {
    return readdirSync(resolveYamlDir(workspaceId, database))
  } catch {
    return []
  }
}

export function hasSemanticModels(workspaceId: string, database?: string): boolean {
  const names = listYamlDir(workspaceId, database)
  return names.some((name) => name.endsWith('.yaml') && name !== 'spec.yaml')
}

/** The warehouse server was ended before the database had all models, or it is at it. */
export function isSyncUnfinished(workspaceId: string, database?: string): boolean {
  return listYamlDir(workspaceId, database).includes('.syncing')
}
