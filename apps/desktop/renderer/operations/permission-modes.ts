import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import type { PermissionModeState } from '@lumet/shared/protocol/session-requests'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { isUnsentChat } from '@/atoms/page-cells'
import { globalPermissionModeAtom, sessionOptionsAtom, unansweredModeAtom } from '@/atoms/window-state'
import {
  mergeSessionOptions,
  readSessionOptions,
  type SessionOptions,
  type SessionOptionUpdates,
} from '@/atoms/session-options'
import type { Root } from './root'
import { sayWhyNot } from './say-why-not'

/** A state that the server reports for a session holds for the whole app, unless an automation gave it one of its own. */
export function applyPermissionModeState(
  root: Root,
  sessionId: string,
  { permissionMode, modeVersion, changedBy }: PermissionModeState,
): void {
  const { store } = root
  const stored = store.get(sessionOptionsAtom).get(sessionId)
  if (modeVersion !== undefined && modeVersion < (stored?.permissionModeVersion ?? -1)) return
  const hasOwnPermissionMode = changedBy === 'automation'
  if (!hasOwnPermissionMode) showToldMode(root, permissionMode)
  storeOptions(store, sessionId, {
    ...mergeSessionOptions(stored, { permissionMode, hasOwnPermissionMode }),
    permissionModeVersion: modeVersion ?? stored?.permissionModeVersion,
  })
}

/** A choice that has no answer by then may never have reached the server. */
const ANSWERED_WITHIN_MS = 500

/**
 * While the user's own choice is on its way, the server may still tell of the one before. What it told last counts once
 * it has answered.
 */
function showToldMode(root: Root, mode: PermissionMode): void {
  const { modeChoice, store } = root
  root.modeRequest++
  if (modeChoice.underWay > 0) modeChoice.told = mode
  if (modeChoice.underWay === 0 || store.get(unansweredModeAtom)) store.set(globalPermissionModeAtom, mode)
}

/**
 * Shows the choice at once. While the server doesn't answer, and when the choice fails, the mode that held before is
 * shown again: nobody may rely on a stricter one in vain.
 */
function showChoice(root: Root, mode: PermissionMode, saved: Promise<unknown>): void {
  const { modeChoice, store } = root
  root.modeRequest++
  if (modeChoice.underWay++ === 0) modeChoice.held = store.get(globalPermissionModeAtom)
  const isSilent = store.get(unansweredModeAtom) !== undefined
  if (isSilent) store.set(unansweredModeAtom, mode)
  else store.set(globalPermissionModeAtom, mode)
  const timer = setTimeout(() => {
    store.set(unansweredModeAtom, mode)
    store.set(globalPermissionModeAtom, modeChoice.told ?? modeChoice.held!)
  }, ANSWERED_WITHIN_MS)
  const end = (holding: PermissionMode) => {
    clearTimeout(timer)
    modeChoice.told ??= holding
    if (--modeChoice.underWay > 0) return
    store.set(unansweredModeAtom, undefined)
    store.set(globalPermissionModeAtom, modeChoice.told)
    modeChoice.told = undefined
  }
  saved.then(
    () => end(mode),
    () => end(modeChoice.held!),
  )
}

export async function reconcilePermissionModeState(root: Root, sessionId: string): Promise<void> {
  const asked = root.workspaceSwitch.serverWorkspaceId
  const state = await root.api.getSessionPermissionModeState(sessionId).catch(() => null)
  // A server that the window has left may answer late, and has a mode of its own.
  if (state && root.workspaceSwitch.serverWorkspaceId === asked)
    applyPermissionModeState(root, sessionId, state)
}

/** Of a list, only the sessions have something to tell that have a mode of their own, or had one when last heard of. */
export async function reconcileLoadedSessionPermissionModes(root: Root, sessions: Session[]): Promise<void> {
  const options = root.store.get(sessionOptionsAtom)
  const own = sessions.filter(
    ({ id, ownPermissionMode }) => ownPermissionMode || options.get(id)?.hasOwnPermissionMode,
  )
  await Promise.all(own.map(({ id }) => reconcilePermissionModeState(root, id)))
}

/** A server that was started again counts from the beginning: what it says would seem older than what is known. */
export function forgetModeVersions({ store }: Root): void {
  const forget = ({ permissionModeVersion: _, ...options }: SessionOptions) => options
  const known = [...store.get(sessionOptionsAtom)]
  store.set(sessionOptionsAtom, new Map(known.map(([id, options]) => [id, forget(options)])))
}

/** The thinking level is the session's; its record is newer than what the page noted. */
export function syncSessionOptionsFromSession({ store }: Root, session: Session): void {
  const stored = store.get(sessionOptionsAtom).get(session.id)
  const recorded = readRecordedOptions(session)
  // Once the page knows whether there is a mode of its own, only the server's events change it.
  if (stored?.hasOwnPermissionMode !== undefined) {
    delete recorded.permissionMode
    delete recorded.hasOwnPermissionMode
  }
  const current = mergeSessionOptions(stored, {})
  const isNew = Object.entries(recorded).some(
    ([key, value]) => current[key as keyof SessionOptions] !== value,
  )
  if (isNew) storeOptions(store, session.id, { ...current, ...recorded })
}

/** What the record of a session tells of its options. */
export function readRecordedOptions({ thinkingLevel, ownPermissionMode }: Session): SessionOptionUpdates {
  return {
    ...(thinkingLevel && { thinkingLevel }),
    ...(ownPermissionMode && { permissionMode: ownPermissionMode, hasOwnPermissionMode: true }),
  }
}

export function handleSessionOptionsChange(
  root: Root,
  sessionId: string,
  updates: SessionOptionUpdates,
): void {
  const { api, store } = root
  const stored = store.get(sessionOptionsAtom).get(sessionId)
  const current = readSessionOptions(stored, store.get(globalPermissionModeAtom))
  const { permissionMode, thinkingLevel } = updates
  if (permissionMode) {
    // The session's own mode ends where the user picks one.
    const saved = current.hasOwnPermissionMode
      ? api.sessionCommand(sessionId, { type: 'setPermissionMode', mode: permissionMode })
      : api.setGlobalPermissionMode(permissionMode)
    showChoice(root, permissionMode, saved)
    const endOwnMode = () => {
      const options = store.get(sessionOptionsAtom).get(sessionId)
      storeOptions(store, sessionId, mergeSessionOptions(options, { hasOwnPermissionMode: false }))
    }
    saved.then(endOwnMode).catch((error: unknown) => {
      console.error('[App] Failed to persist global permission mode:', error)
      sayWhyNot(error, 'toast.settingNotSaved')
      return showStoredPermissionMode(root)
    })
  }
  if (thinkingLevel && !isUnsentChat(sessionId)) {
    api
      .sessionCommand(sessionId, { type: 'setThinkingLevel', level: thinkingLevel })
      .catch((error: unknown) => {
        sayWhyNot(error, 'toast.settingNotSaved')
        const options = store.get(sessionOptionsAtom).get(sessionId)
        storeOptions(store, sessionId, mergeSessionOptions(options, { thinkingLevel: current.thinkingLevel }))
      })
  }
  if (thinkingLevel) storeOptions(store, sessionId, mergeSessionOptions(stored, { thinkingLevel }))
}

/** A window says at all times what its agents may do, whoever changes it. Gives back its undo. */
export function followPermissionMode(root: Root): () => void {
  return root.api.onGlobalPermissionModeChanged((mode) => showToldMode(root, mode))
}

const RETRY_DELAYS_MS = [2000, 10_000, 30_000]

/** Asks again when the engine can't say it now: what is shown may be stricter than what holds. */
export async function showStoredPermissionMode(root: Root, failures = 0): Promise<void> {
  const request = ++root.modeRequest
  const isNewest = () => root.modeRequest === request
  const askAgain = () => {
    if (isNewest()) void showStoredPermissionMode(root, failures + 1)
  }
  const mode = await root.api.getGlobalPermissionMode().catch(() => {
    const delay = RETRY_DELAYS_MS[failures]
    if (delay) setTimeout(askAgain, delay)
  })
  if (mode && isNewest()) root.store.set(globalPermissionModeAtom, mode)
}

function storeOptions(store: Root['store'], sessionId: string, options: SessionOptions): void {
  store.set(sessionOptionsAtom, new Map(store.get(sessionOptionsAtom)).set(sessionId, options))
}
