import type { PermissionModeState } from '@lumet/shared/protocol/session-requests'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { isUnsentChat } from '@/atoms/page-cells'
import { globalPermissionModeAtom, sessionOptionsAtom } from '@/atoms/window-state'
import {
  mergeSessionOptions,
  readSessionOptions,
  type SessionOptions,
  type SessionOptionUpdates,
} from '@/atoms/session-options'
import { showChoice, showStoredPermissionMode, showToldMode } from './global-permission-mode'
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

function storeOptions(store: Root['store'], sessionId: string, options: SessionOptions): void {
  store.set(sessionOptionsAtom, new Map(store.get(sessionOptionsAtom)).set(sessionId, options))
}
