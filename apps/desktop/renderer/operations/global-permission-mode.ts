import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import { globalPermissionModeAtom, unansweredModeAtom } from '@/atoms/window-state'
import type { Root } from './root'

/** A choice that has no answer by then may never have reached the server. */
const ANSWERED_WITHIN_MS = 500

/**
 * While the user's own choice is on its way, the server may still tell of the one before. What it told last counts once
 * it has answered.
 */
export function showToldMode(root: Root, mode: PermissionMode): void {
  const { globalMode, store } = root
  globalMode.request++
  if (globalMode.underWay > 0) globalMode.told = mode
  if (globalMode.underWay === 0 || store.get(unansweredModeAtom)) store.set(globalPermissionModeAtom, mode)
}

/**
 * Shows the choice at once. While the server doesn't answer, and when the choice fails, the mode that held before is
 * shown again: nobody may rely on a stricter one in vain.
 */
export function showChoice(root: Root, mode: PermissionMode, saved: Promise<unknown>): void {
  const { globalMode, store } = root
  globalMode.request++
  if (globalMode.underWay++ === 0) globalMode.held = store.get(globalPermissionModeAtom)
  const isSilent = store.get(unansweredModeAtom) !== undefined
  if (isSilent) store.set(unansweredModeAtom, mode)
  else store.set(globalPermissionModeAtom, mode)
  const timer = setTimeout(() => {
    store.set(unansweredModeAtom, mode)
    store.set(globalPermissionModeAtom, globalMode.told ?? globalMode.held!)
  }, ANSWERED_WITHIN_MS)
  const end = (holding: PermissionMode) => {
    clearTimeout(timer)
    globalMode.told ??= holding
    if (--globalMode.underWay > 0) return
    store.set(unansweredModeAtom, undefined)
    store.set(globalPermissionModeAtom, globalMode.told)
    globalMode.told = undefined
  }
  saved.then(
    () => end(mode),
    () => end(globalMode.held!),
  )
}

/** A window says at all times what its agents may do, whoever changes it. Gives back its undo. */
export function followPermissionMode(root: Root): () => void {
  return root.api.onGlobalPermissionModeChanged((mode) => showToldMode(root, mode))
}

const RETRY_DELAYS_MS = [2000, 10_000, 30_000]

/** Asks again when the engine can't say it now: what is shown may be stricter than what holds. */
export async function showStoredPermissionMode(root: Root, failures = 0): Promise<void> {
  const request = ++root.globalMode.request
  const isNewest = () => root.globalMode.request === request
  const askAgain = () => {
    if (isNewest()) void showStoredPermissionMode(root, failures + 1)
  }
  const mode = await root.api.getGlobalPermissionMode().catch(() => {
    const delay = RETRY_DELAYS_MS[failures]
    if (delay) setTimeout(askAgain, delay)
  })
  if (mode && isNewest()) root.store.set(globalPermissionModeAtom, mode)
}
