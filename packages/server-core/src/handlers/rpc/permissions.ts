/*
 * Answers two reads of permission files, one for a named workspace and one for the app's defaults.
 * Both go through a reader that turns a missing file and a thrown error alike into null, so only
 * the log tells the two apart.
 */
import { getWorkspaceByNameOrId } from '@lumet/shared/config/workspaces/workspace-registry'
import { getAppPermissionsDir, getWorkspacePermissionsPath } from '@lumet/shared/dadud/policy/permission-file'
import { PERMISSIONS } from '@lumet/shared/protocol/contracts/permissions'
import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { readJsonFileSync } from '@lumet/shared/utils/json-files'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { PlatformLogger } from '../../runtime/platform-services'
import type { HandlerDeps } from '../handler-deps'
import { registerHandlers } from '../register-handlers'

/** Shows pages what the agent may do while it plans. */
export function registerPermissionsHandlers(server: RpcServer, { platform }: HandlerDeps): void {
  const { logger } = platform
  registerHandlers(server, PERMISSIONS, {
    getWorkspacePermissions: (_ctx, workspaceId) => {
      const workspace = getWorkspaceByNameOrId(workspaceId)
      // An unknown workspace gives the same null as a workspace without a readable file.
      if (!workspace) return null
      return readPermissionsFile(logger, () => getWorkspacePermissionsPath(workspace.rootPath))
    },
    getDefaultPermissions: () => {
      const path = join(getAppPermissionsDir(), 'default.json')
      // The path is returned even when config is null, so the caller still learns where the
      // defaults are looked for.
      return { config: readPermissionsFile(logger, () => path), path }
    },
  })
}

/** As it stands, unchecked; null for one that is missing or can't be read. */
export function readPermissionsFile(logger: PlatformLogger, getPath: () => string): unknown {
  // The path is computed inside the try, which is why callers pass a function: an error while
  // building it is logged and becomes null too.
  try {
    const path = getPath()
    return existsSync(path) ? readJsonFileSync(path) : null
  } catch (error) {
    logger.error('Error reading permissions config:', error)
    return null
  }
}
