/*
 * Brings the shared state up when the server starts, and opens the gate on which early requests
 * wait. The stored mode and the workspaces come first, and unfinished work is taken up only after
 * the gate is marked as ready. Migration and the reading of the mode catch their own errors, so
 * neither can fail the start.
 */
import { isRecord } from '@lumet/core/is-record'
import { migrateLegacyLlmConnectionsConfig } from '@lumet/shared/config/connections/connection-clean-up'
import { mapOrvanModeToPermissionMode } from '@lumet/shared/dadud/backend/settings/engine-modes'
import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import { getOrvanConfigDir } from '@lumet/shared/utils/orvan-config-dir'
import { readJsonFileSync } from '@lumet/shared/utils/json-files'
import { join } from 'node:path'
import { recordCutRuns } from './automations/workspace-automations'
import { followWorkspaces } from './followed-workspaces'
import type { SessionContext } from './session-context'
import { resumeUnfinishedSessions } from './turns/unfinished-messages'

/** Called once, by the host. Requests that come earlier wait in `waitForInit`. */
export function initialize(context: SessionContext): Promise<void> {
  try {
    migrateConnections(context)
    // Without a stored mode the context keeps its own, which begins as 'ask'.
    context.globalPermissionMode = readStoredPermissionMode() ?? context.globalPermissionMode
    followWorkspaces(context)
    // Whoever awaits the gate goes on only after this synchronous run, so the steps below have
    // begun by then.
    context.initGate.markReady()
    context.operations.refreshBadge()
    resumeUnfinishedSessions(context)
    recordCutRuns(context)
    context.deletedShares.resume()
  } catch (error) {
    context.initGate.markFailed(error)
  }
  return context.initGate.wait()
}

/** Also while the configuration is locked, or the disk full, the user wants to read their chats. */
function migrateConnections({ log }: SessionContext): void {
  try {
    migrateLegacyLlmConnectionsConfig()
  } catch (error) {
    log.warn("What older versions stored about models can't be brought up to date now:", error)
  }
}

/** The engine's settings keep the app's mode. */
function readStoredPermissionMode(): PermissionMode | undefined {
  try {
    const settings = readJsonFileSync(join(getOrvanConfigDir(), 'settings.json'))
    // False if the settings are no record, which the next line turns into no mode.
    const tools = isRecord(settings) && settings.tools
    return isRecord(tools) ? mapOrvanModeToPermissionMode(tools.approvalMode) : undefined
  } catch {
    // A file that can't be read or parsed counts as one without a mode.
    return undefined
  }
}

export function waitForInit({ initGate }: SessionContext): Promise<void> {
  return initGate.wait()
}
