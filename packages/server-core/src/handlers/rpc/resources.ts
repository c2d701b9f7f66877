/*
 * Lets clients carry resources from one workspace to another in two requests: one packs a
 * workspace's resources into a bundle, the other writes such a bundle into a workspace. Both turn
 * the workspace id into a root folder and leave the work to the shared functions. What an import
 * reports as done then drives both the log line and the notices to the session manager.
 */
import { getWorkspaceOrThrow } from '@lumet/shared/config/workspaces/workspace-registry'
import { RESOURCES } from '@lumet/shared/protocol/contracts/resources'
import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { exportResources } from '@lumet/shared/resources/export-resources'
import { importResources } from '@lumet/shared/resources/import-resources'
import { clearSourceCredentials } from '@lumet/shared/sources/source-credentials'
import type { HandlerDeps } from '../handler-deps'
import { registerHandlers } from '../register-handlers'
import type { ResourceImportResult } from '@lumet/shared/resources/resource-types'

/** Moves sources, skills and automations between workspaces. */
export function registerResourcesHandlers(server: RpcServer, deps: HandlerDeps): void {
  const { sessionManager, platform } = deps
  registerHandlers(server, RESOURCES, {
    exportResources: (_ctx, workspaceId, options) => {
      const result = exportResources(getWorkspaceOrThrow(workspaceId).rootPath, options)
      // A bundle may leave out a whole kind; without the empty defaults, counting it for the log
      // would throw and the export would be lost.
      const { sources = [], skills = [], automations = [] } = result.bundle.resources
      platform.logger.info(
        `RESOURCES_EXPORT: Exported from ${workspaceId}: ${sources.length} sources, ${skills.length} skills, ${automations.length} automations, ${result.warnings.length} warnings`,
      )
      return result
    },
    importResources: async (_ctx, workspaceId, bundle: unknown, mode) => {
      // The mode arrives from a client, so its type proves nothing at run time. Checking it before
      // the import keeps an unknown mode from touching any file.
      if (mode !== 'skip' && mode !== 'overwrite') throw new Error(`Invalid import mode: ${String(mode)}`)
      const { rootPath } = getWorkspaceOrThrow(workspaceId)
      const result = await importResources(rootPath, bundle, mode, { clearSourceCredentials })
      platform.logger.info(`RESOURCES_IMPORT: Imported into ${workspaceId} (${mode}):`, countItems(result))
      // Lists and automations are read anew at once.
      for (const path of getChangedFiles(result)) sessionManager.notifyConfigFileChange(rootPath, path)
      return result
    },
  })
}

/**
 * Paths are relative to the workspace root. Automations share one file, so three imported ones
 * give a single path, while two imported sources give two. Skipped and failed items give none.
 */
function getChangedFiles({ sources, skills, automations }: ResourceImportResult): string[] {
  return [
    ...(automations.imported.length > 0 ? ['automations.json'] : []),
    ...sources.imported.map((slug) => `sources/${slug}/config.json`),
    ...skills.imported.map((slug) => `skills/${slug}/SKILL.md`),
  ]
}

/**
 * Two imported skills and one failed give `skills: '2 imported, 0 skipped, 1 failed'`.
 */
function countItems(result: ResourceImportResult): Record<string, string> {
  return Object.fromEntries(
    Object.entries(result).map(([kind, { imported, skipped, failed }]) => [
      kind,
      `${imported.length} imported, ${skipped.length} skipped, ${failed.length} failed`,
    ]),
  )
}
