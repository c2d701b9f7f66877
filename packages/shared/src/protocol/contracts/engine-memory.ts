/*
 * Declares the memory settings and paths as calls to this machine. The workspace id is optional
 * and comes last; a write takes only the changed fields and resolves to complete settings, so the
 * caller need not read again.
 */
import type {
  OrvanMemoryPathTarget,
  OrvanMemoryPaths,
  OrvanMemorySettings,
} from '../../config/engine-memory-settings'
import { localCall } from '../contract'

export const ENGINE_MEMORY = {
  getOrvanMemorySettings:
    localCall<(workspaceId?: string) => Promise<OrvanMemorySettings>>('memory:getSettings'),
  setOrvanMemorySettings:
    localCall<(changes: Partial<OrvanMemorySettings>, workspaceId?: string) => Promise<OrvanMemorySettings>>(
      'memory:setSettings',
    ),
  getOrvanMemorySettingsPath: localCall<() => Promise<string>>('memory:getSettingsPath'),
  getOrvanMemoryPaths: localCall<(workspaceId?: string) => Promise<OrvanMemoryPaths>>('memory:getPaths'),
  openOrvanMemoryPath:
    localCall<(target: OrvanMemoryPathTarget, workspaceId?: string) => Promise<void>>('memory:openPath'),
}
