import { waitAtMost } from '@lumet/core/time-limit'
import { mapPermissionModeToOrvan } from '@lumet/shared/dadud/backend/settings/engine-modes'
import { orvanSettingsViaAcp } from '@lumet/shared/dadud/backend/settings/engine-settings-client'
import { PERMISSION_MODE_ORDER, type PermissionMode } from '@lumet/shared/dadud/permission-mode'
import {
  getPermissionModeDiagnostics,
  hydratePreviousPermissionMode,
  setPermissionMode,
} from '@lumet/shared/dadud/permission-mode-state'
import type { PermissionModeChangedBy } from '@lumet/shared/protocol/session-events'
import type { PermissionModeState } from '@lumet/shared/protocol/session-requests'
import { canManageOrvanSettings } from '../agents/engine-capabilities'
import { pushEvents } from '../event-push'
import { buildBackendHostRuntimeContext } from '../host-hooks'
import type { ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'
import { persistNow } from '../session-persistence'
import { getLastViewed } from '../viewed-sessions'
import { pushPermissionModeChanged } from '../workspace-pushes'

/** An engine that is busy or gone takes the mode later: its sessions have it already. */
const LONGEST_WRITE_MS = 2000
/** A window that opens waits a little longer than this before it shows its chats. */
const LONGEST_READ_MS = 1000

/** The mode that counts for a session: the app's, but for one that was started in a mode of its own. */
export function getSessionPermissionMode(
  { globalPermissionMode }: Pick<SessionContext, 'globalPermissionMode'>,
  { ownPermissionMode }: ManagedSession,
): PermissionMode {
  return ownPermissionMode ?? globalPermissionMode
}

/** For a session that has just come in, of which no client knows yet. */
export function initPermissionMode(context: SessionContext, managed: ManagedSession): void {
  const { ownPermissionMode } = managed
  // The file of a session can be edited by anybody, and come from anywhere.
  const isValid = !ownPermissionMode || PERMISSION_MODE_ORDER.includes(ownPermissionMode)
  if (!isValid || managed.workspace.broughtContent) {
    managed.ownPermissionMode = undefined
  }
  managed.permissionMode = getSessionPermissionMode(context, managed)
  setPermissionMode(managed.id, managed.permissionMode, { changedBy: 'restore' })
}

/** Makes a mode the app's, and the mode that the engine starts with next time. */
export async function setGlobalPermissionMode(
  context: SessionContext,
  mode: PermissionMode,
  { preferredSessionId }: { preferredSessionId?: string } = {},
): Promise<void> {
  checkMode(mode)
  context.modeChoices++
  applyGlobalPermissionMode(context, mode, { sessionId: preferredSessionId })
  // The sessions have their mode already: nobody should wait for an engine that is busy or gone.
  void persistOrvanApprovalMode(context, mode, preferredSessionId)
}

/** Clients send it, and with an unknown one every session would lose its mode. */
export function checkMode(mode: PermissionMode): void {
  if (!PERMISSION_MODE_ORDER.includes(mode)) throw new Error(`Invalid permission mode: ${mode}`)
}

/** The user's choice in one session, which holds for the whole app. */
export async function setSessionPermissionMode(
  context: SessionContext,
  sessionId: string,
  mode: PermissionMode,
): Promise<void> {
  const managed = context.sessions.get(sessionId)
  if (!managed) return
  checkMode(mode)
  if (managed.ownPermissionMode) {
    managed.ownPermissionMode = undefined
    await persistNow(context, managed)
  }
  await setGlobalPermissionMode(context, mode, { preferredSessionId: sessionId })
  await waitAtMost(context.approvalModeWrites, LONGEST_WRITE_MS)
}

/** A mode for this session alone, until the user picks one in it. */
export function setOwnPermissionMode(
  context: SessionContext,
  managed: ManagedSession,
  mode: PermissionMode,
): void {
  managed.ownPermissionMode = mode
  context.persist(managed)
  if (applyPermissionModeToManagedSession(context, managed, mode, 'automation')) {
    tellAutomations(context, [managed], managed.id)
  }
}

/** The agent changed the mode, by itself or since the engine did. It also reports what it was told. */
export async function followAgentPermissionMode(
  context: SessionContext,
  managed: ManagedSession,
  mode: PermissionMode,
): Promise<void> {
  if (managed.ownPermissionMode) return setOwnPermissionMode(context, managed, mode)
  if (managed.permissionMode === mode && context.globalPermissionMode === mode) return
  await setGlobalPermissionMode(context, mode, { preferredSessionId: managed.id })
}

export function applyGlobalPermissionMode(
  context: SessionContext,
  mode: PermissionMode,
  { changedBy = 'user', sessionId }: { changedBy?: PermissionModeChangedBy; sessionId?: string } = {},
): void {
  // First of all: an agent that is told its mode reports it back at once, and must find it to be the app's.
  const isNew = context.globalPermissionMode !== mode
  context.globalPermissionMode = mode
  if (isNew) pushPermissionModeChanged(context, mode)
  if (changedBy === 'user') endModesOfPlans(context)
  const changed = [...context.sessions.values()].filter(
    (managed) =>
      !managed.ownPermissionMode &&
      applyPermissionModeToManagedSession(context, managed, mode, changedBy, { suppressLog: true }),
  )
  tellAutomations(context, changed, sessionId)
  if (changed.length > 0 && changedBy !== 'restore') {
    context.log.info('Global permission mode applied', { mode, changedBy, sessions: changed.length })
  }
}

/** Who goes back to Plan mode means it also for the chat whose plan has been carried out. */
function endModesOfPlans(context: SessionContext): void {
  for (const managed of context.sessions.values()) {
    if (!managed.isFreedByPlan) continue
    managed.isFreedByPlan = false
    managed.ownPermissionMode = undefined
    context.persist(managed)
  }
}

/** A change of the app's mode is one event for automations, of the session where it was made or that the user sees. */
function tellAutomations(
  context: SessionContext,
  changed: readonly ManagedSession[],
  sessionId?: string,
): void {
  for (const { id, name, workspace, permissionMode } of changed) {
    const automations = context.automationSystems.get(workspace.rootPath)
    // The rest is told when the session's file has changed.
    const metadata = { ...automations?.getSessionMetadata(id), permissionMode, sessionName: name }
    if (id === (sessionId ?? getLastViewed(context, workspace.id))) {
      void automations?.updateSessionMetadata(id, metadata)
    } else automations?.setInitialSessionMetadata(id, metadata)
  }
}

/** True when anything changed, which the clients then hear. */
function applyPermissionModeToManagedSession(
  context: SessionContext,
  managed: ManagedSession,
  mode: PermissionMode,
  changedBy: PermissionModeChangedBy,
  { suppressLog }: { suppressLog?: boolean } = {},
): boolean {
  const { id, permissionMode = 'ask' } = managed
  const before = getPermissionModeDiagnostics(id)
  if (permissionMode === mode && before.permissionMode === mode) return false
  const isRepair = permissionMode === mode
  if (isRepair) {
    const details = { sessionId: id, managed: permissionMode, target: mode, state: before }
    context.log.warn(
      'Permission mode drift detected on same-mode update; reconciling authoritative mode state',
      details,
    )
  }
  managed.permissionMode = mode
  setPermissionMode(id, mode, { changedBy: isRepair ? 'restore' : changedBy })
  const state = readModeState(managed)
  managed.previousPermissionMode = state.previousPermissionMode
  if (!suppressLog) context.log.info('Permission mode changed', { sessionId: id, ...state })
  managed.dadud?.setPermissionMode(mode)
  pushEvents(context, managed, { type: 'permission_mode_changed', ...state })
  return true
}

function readModeState({ id, ownPermissionMode }: ManagedSession): PermissionModeState {
  const state = getPermissionModeDiagnostics(id)
  const { permissionMode, previousPermissionMode, transitionDisplay, modeVersion } = state
  return {
    permissionMode,
    previousPermissionMode,
    transitionDisplay,
    modeVersion,
    changedAt: state.lastChangedAt,
    // By this, clients tell a mode of the session's own from the app's.
    changedBy: ownPermissionMode ? 'automation' : state.lastChangedBy,
  }
}

/** For a page that may show another mode than the one that holds. Puts the records right on the way. */
export function getSessionPermissionModeState(
  context: SessionContext,
  sessionId: string,
): PermissionModeState | null {
  const managed = context.sessions.get(sessionId)
  if (!managed) return null
  const mode = getSessionPermissionMode(context, managed)
  managed.permissionMode = mode
  const before = readModeState(managed)
  const isWrong = before.permissionMode !== mode
  if (isWrong) {
    const details = { sessionId, globalMode: mode, ...before }
    context.log.warn('Permission mode diagnostics mismatch, reconciling to global mode', details)
    setPermissionMode(sessionId, mode, { changedBy: 'restore' })
  }
  if (managed.previousPermissionMode && (isWrong || !before.previousPermissionMode)) {
    hydratePreviousPermissionMode(sessionId, managed.previousPermissionMode)
  }
  const state = readModeState(managed)
  managed.previousPermissionMode = state.previousPermissionMode
  return state
}

/**
 * Stores the mode in the engine's own settings, from where the app takes it at its next start, through whichever agent
 * can. Never fails. One write at a time, or an earlier mode could overtake a later one.
 */
export function persistOrvanApprovalMode(
  context: SessionContext,
  mode: PermissionMode,
  preferredSessionId?: string,
): Promise<void> {
  const write = context.approvalModeWrites.then(async () => {
    if (mode === context.globalPermissionMode)
      context.isModeStored = await writeApprovalMode(context, mode, preferredSessionId)
  })
  context.approvalModeWrites = write
  return write
}

/**
 * Takes over the mode that the engine's settings name, after `ask` has read or changed them. It waits for the writes
 * before, and what the user chooses meanwhile counts more than what was read.
 */
export async function takeStoredPermissionMode(
  context: SessionContext,
  ask: () => Promise<PermissionMode>,
  changedBy?: PermissionModeChangedBy,
): Promise<PermissionMode> {
  const { modeChoices } = context
  const work = context.approvalModeWrites.then(async () => {
    const mode = await ask()
    if (context.modeChoices === modeChoices) applyGlobalPermissionMode(context, mode, { changedBy })
    return context.globalPermissionMode ?? mode
  })
  context.approvalModeWrites = work.then(
    () => {},
    () => {},
  )
  return work
}

/**
 * The mode for a window to show. An engine that only starts may take long to name the stored one: until then it is the
 * one that holds, and windows hear of a change.
 */
export async function readGlobalPermissionMode(
  context: SessionContext,
  ask: () => Promise<PermissionMode>,
): Promise<PermissionMode> {
  const askIfStored = async () => {
    if (context.isModeStored) return ask()
    // A full disk still has the former mode, which must not undo the user's choice.
    void persistOrvanApprovalMode(context, context.globalPermissionMode)
    return context.globalPermissionMode
  }
  const reading = takeStoredPermissionMode(context, askIfStored, 'restore')
  return (await waitAtMost(reading, LONGEST_READ_MS)) ?? context.globalPermissionMode
}

async function writeApprovalMode(
  { sessions, log }: SessionContext,
  mode: PermissionMode,
  preferredSessionId = '',
): Promise<boolean> {
  const preferred = sessions.get(preferredSessionId)
  for (const { id, dadud } of new Set([...(preferred ? [preferred] : []), ...sessions.values()])) {
    if (!dadud || !canManageOrvanSettings(dadud, 'settings')) continue
    try {
      await dadud.setCoreSetting('user', 'tools.approvalMode', mapPermissionModeToOrvan(mode))
      return true
    } catch (error) {
      log.warn('Failed to persist Orvan approval mode via ACP', { sessionId: id, error: String(error) })
    }
  }
  // No chat has an agent yet; the next window would bring the former mode back.
  try {
    const engine = orvanSettingsViaAcp({ hostRuntime: buildBackendHostRuntimeContext() })
    await engine.setCoreSetting('user', 'tools.approvalMode', mapPermissionModeToOrvan(mode))
    return true
  } catch (error) {
    log.warn('Failed to persist Orvan approval mode', error)
    return false
  }
}
