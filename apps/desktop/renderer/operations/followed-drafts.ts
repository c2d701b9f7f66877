import { isBetweenServersAtom } from '@/atoms/window-state'
import type { Root } from './root'

/** After which the window that was left has saved its drafts. */
const DRAFTS_SAVED_MS = 300

/**
 * Saves what is typed before the user leaves, and reads what others did with it: the user goes on in another window where
 * this one was left, and while its line is cut, the server may give back a message as a draft. Gives back its undo.
 */
export function followDrafts({ api, drafts, store }: Root): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const save = () => void drafts.flush()
  const read = () => {
    clearTimeout(timer)
    timer = setTimeout(() => {
      if (store.get(isBetweenServersAtom)) return
      drafts.catchUp().catch((error: unknown) => console.warn('[drafts] Failed to catch up:', error))
    }, DRAFTS_SAVED_MS)
  }
  window.addEventListener('pagehide', drafts.leavePage)
  window.addEventListener('blur', save)
  window.addEventListener('focus', read)
  const stopFollowing = api.onReconnected(() => {
    save()
    read()
  })
  return () => {
    clearTimeout(timer)
    stopFollowing()
    window.removeEventListener('pagehide', drafts.leavePage)
    window.removeEventListener('blur', save)
    window.removeEventListener('focus', read)
    save()
  }
}
