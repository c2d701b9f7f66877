import { debug } from '@lumet/core/scoped-logger'
import type { PermissionModeChangedBy } from '../protocol/session-events'
import { PERMISSION_MODE_NAMES, PERMISSION_MODE_ORDER, type PermissionMode } from './permission-mode'

export interface ModeState {
  permissionMode: PermissionMode
  previousPermissionMode?: PermissionMode
  modeVersion: number
  lastChangedAt: string
  lastChangedBy: PermissionModeChangedBy
  /** The version at which the agent was last told of a change by the user. */
  toldModeVersion?: number
}

export interface PermissionModeDiagnostics {
  permissionMode: PermissionMode
  previousPermissionMode?: PermissionMode
  transitionDisplay?: string
  modeVersion: number
  lastChangedAt: string
  lastChangedBy: PermissionModeChangedBy
  userModeSignalPending: boolean
}

export interface ModeChange {
  changedAt?: string
  changedBy?: PermissionModeChangedBy
}

const states = new Map<string, ModeState>()

type ModeListener = (state: ModeState) => void
const listeners = new Map<string, Set<ModeListener>>()

export interface ModeCallbacks {
  onStateChange?: ModeListener
}
/** Of whoever owns the session. It hears of a change before all other listeners. */
const callbacks = new Map<string, ModeCallbacks>()

export function getModeState(sessionId: string): ModeState {
  const state = states.get(sessionId) ?? {
    permissionMode: 'ask',
    modeVersion: 0,
    lastChangedAt: new Date().toISOString(),
    lastChangedBy: 'system',
  }
  states.set(sessionId, state)
  return state
}

export function getPermissionMode(sessionId: string): PermissionMode {
  return getModeState(sessionId).permissionMode
}

/** False when the session already has the mode. */
export function setPermissionMode(sessionId: string, mode: PermissionMode, change: ModeChange = {}): boolean {
  const state = getModeState(sessionId)
  if (state.permissionMode === mode) return false
  const { changedAt = new Date().toISOString(), changedBy = 'unknown' } = change
  const isFirstRestore = state.modeVersion === 0 && changedBy === 'restore'
  const modeVersion = state.modeVersion + 1
  states.set(sessionId, {
    ...state,
    previousPermissionMode: isFirstRestore ? undefined : state.permissionMode,
    permissionMode: mode,
    modeVersion,
    lastChangedAt: changedAt,
    lastChangedBy: changedBy,
  })
  if (!isFirstRestore) {
    const origin = `changedBy=${changedBy}, modeVersion=${modeVersion}`
    debug(`[Mode] Set permission mode to ${mode} for session ${sessionId} (${origin})`)
  }
  callbacks.get(sessionId)?.onStateChange?.(getModeState(sessionId))
  for (const listener of listeners.get(sessionId) ?? []) listener(getModeState(sessionId))
  return true
}

/** Told of each change of the session's mode, until it is taken back or the session is gone. */
export function subscribe(sessionId: string, onStateChange: ModeListener): () => void {
  const known = listeners.get(sessionId) ?? new Set()
  listeners.set(sessionId, known.add(onStateChange))
  return () => void known.delete(onStateChange)
}

/** In place of those that the session had. */
export function registerCallbacks(sessionId: string, owner: ModeCallbacks): void {
  callbacks.set(sessionId, owner)
}

export function unregisterCallbacks(sessionId: string): void {
  callbacks.delete(sessionId)
}

/** The mode with which a session begins is no change by anybody. */
export function initializeModeState(
  sessionId: string,
  permissionMode: PermissionMode = 'ask',
  owner?: ModeCallbacks,
): void {
  if (owner) registerCallbacks(sessionId, owner)
  setPermissionMode(sessionId, permissionMode, { changedBy: 'restore' })
}

/** Brings back the mode before the current one, which a restore would otherwise lose. */
export function hydratePreviousPermissionMode(sessionId: string, mode: PermissionMode): void {
  states.set(sessionId, { ...getModeState(sessionId), previousPermissionMode: mode })
}

export function cyclePermissionMode(
  sessionId: string,
  enabledModes: readonly PermissionMode[] = [],
): PermissionMode {
  const modes = enabledModes.length >= 2 ? enabledModes : PERMISSION_MODE_ORDER
  // A mode outside the list has the index -1, so the list's first one follows.
  const next = modes[(modes.indexOf(getPermissionMode(sessionId)) + 1) % modes.length]!
  setPermissionMode(sessionId, next, { changedBy: 'user' })
  return next
}

export function cleanupModeState(sessionId: string): void {
  states.delete(sessionId)
  callbacks.delete(sessionId)
  listeners.delete(sessionId)
}

/** The agent has been told of the user's last change. */
export function consumeUserModeSignal(sessionId: string): void {
  const state = getModeState(sessionId)
  if (state.lastChangedBy === 'user') states.set(sessionId, { ...state, toldModeVersion: state.modeVersion })
}

export function getPermissionModeDiagnostics(sessionId: string): PermissionModeDiagnostics {
  const { toldModeVersion, ...state } = getModeState(sessionId)
  const { permissionMode, previousPermissionMode, modeVersion, lastChangedBy } = state
  return {
    ...state,
    ...(previousPermissionMode && {
      transitionDisplay: `${PERMISSION_MODE_NAMES[previousPermissionMode].display} -> ${PERMISSION_MODE_NAMES[permissionMode].display}`,
    }),
    userModeSignalPending: lastChangedBy === 'user' && modeVersion > 0 && toldModeVersion !== modeVersion,
  }
}

export interface SessionStateOptions {
  plansFolderPath?: string
  dataFolderPath?: string
  /** The agent is told of the user's change once. */
  consumeModeChangeUserSignal?: boolean
}

/** The block that tells the agent its session, its mode and its folders. */
export function formatSessionState(sessionId: string, options: SessionStateOptions = {}): string {
  const mode = getPermissionModeDiagnostics(sessionId)
  const { lastChangedBy: who, lastChangedAt: when, modeVersion, transitionDisplay } = mode
  const { canonical, display } = PERMISSION_MODE_NAMES[mode.permissionMode]
  const transition = transitionDisplay ?? `Unknown -> ${display}`
  if (options.consumeModeChangeUserSignal) consumeUserModeSignal(sessionId)
  return [
    '<session_state>',
    `sessionId: ${sessionId}`,
    `permissionMode: ${canonical}`,
    transitionDisplay && `modeTransition: ${transitionDisplay}`,
    `modeChangedBy: ${who}`,
    `modeChangedAt: ${when}`,
    `modeVersion: ${modeVersion}`,
    `modeChangeSummary: Last mode change by ${who} at ${when} (${transition}, modeVersion=${modeVersion})`,
    mode.userModeSignalPending &&
      'modeChangeUserSignal: The user changed mode manually. Apply this mode immediately for this turn.',
    options.plansFolderPath && `plansFolderPath: ${options.plansFolderPath}`,
    options.dataFolderPath && `dataFolderPath: ${options.dataFolderPath}`,
    '</session_state>',
  ]
    .filter(Boolean)
    .join('\n')
}
