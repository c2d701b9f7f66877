/*
 * Passes reads and changes of the memory settings to the engine, with options built anew for each
 * call from the caller and workspace. Opening a memory path asks the engine where it lies, creates
 * it on this machine if needed, and then has the calling client open it.
 */
import { appendFile, mkdir } from 'node:fs/promises'
import { dirname } from 'node:path'
import type { OrvanMemoryPathTarget } from '@lumet/shared/config/engine-memory-settings'
import { orvanSettingsViaAcp } from '@lumet/shared/dadud/backend/settings/engine-settings-client'
import { ENGINE_MEMORY } from '@lumet/shared/protocol/contracts/engine-memory'
import type { RequestContext, RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { requestClientOpenPath } from '../../transport/client-requests'
import { getOrvanWorkspaceAcpOptions } from '../engine-call-options'
import type { HandlerDeps } from '../handler-deps'
import { registerHandlers } from '../register-handlers'

/** A new machine has none of them yet, and nothing could open them. */
async function createIfMissing(path: string, isFolder: boolean): Promise<void> {
  // With recursive set, an existing folder is no error, so repeated calls do no harm.
  await mkdir(isFolder ? path : dirname(path), { recursive: true })
  // Appending nothing leaves a file as it is.
  if (!isFolder) await appendFile(path, '')
}

/**
 * The satisfies clause makes the compiler demand an entry for each target, so a new one cannot be
 * forgotten here.
 */
const PATH_BY_TARGET = {
  user: 'userMemoryFile',
  project: 'projectMemoryFile',
  auto: 'autoMemoryDir',
} as const satisfies Record<OrvanMemoryPathTarget, string>

/** What the agent keeps in mind from one session to the next. */
export function registerEngineMemoryHandlers(server: RpcServer, deps: HandlerDeps): void {
  const engineFor = (ctx: RequestContext, workspaceId?: string | null) =>
    orvanSettingsViaAcp(getOrvanWorkspaceAcpOptions(deps, ctx, workspaceId))

  registerHandlers(server, ENGINE_MEMORY, {
    getOrvanMemorySettings: (ctx, workspaceId) => engineFor(ctx, workspaceId).getMemorySettings(),
    setOrvanMemorySettings: (ctx, updates, workspaceId) =>
      engineFor(ctx, workspaceId).setMemorySettings(updates),
    // The user's own file, whichever workspace is asked from.
    getOrvanMemorySettingsPath: (ctx) => engineFor(ctx, '').getSettingsPath(),
    getOrvanMemoryPaths: (ctx, workspaceId) => engineFor(ctx, workspaceId).getMemoryPaths(),
    openOrvanMemoryPath: async (ctx, target, workspaceId) => {
      // The target arrives from a client, so its type proves nothing at run time. Object.hasOwn
      // also refuses inherited names such as toString, which the in operator would let through.
      if (!Object.hasOwn(PATH_BY_TARGET, target)) {
        throw new Error(`Invalid memory path target: ${String(target)}`)
      }
      const paths = await engineFor(ctx, workspaceId).getMemoryPaths()
      const path = paths[PATH_BY_TARGET[target]]
      // Only auto names a folder. For user and project the parent folder is made and then an empty
      // file.
      await createIfMissing(path, target === 'auto')
      // The client reports failure in its answer, so it is turned into an exception to make the
      // call itself fail.
      const { error } = await requestClientOpenPath(server, ctx.clientId, path)
      if (error) throw new Error(error)
    },
  })
}
