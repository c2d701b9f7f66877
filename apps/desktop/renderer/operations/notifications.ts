import { cutText } from '@lumet/core/cut-text'
import { i18n } from '@lumet/shared/i18n/setup'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { isChatShown } from '@/atoms/shown-messages'
import {
  notificationsEnabledAtom,
  windowServerUrlAtom,
  windowWorkspaceIdAtom,
  workspacesAtom,
} from '@/atoms/window-state'
import { speak } from '@/lib/speak'
import type { Root } from './root'
import { readTurnEnd } from './turn-end'

const MAX_BODY_CHARS = 100

/** Whoever looks at the window needs no notification, and whoever listens to it hears one. */
let isWindowFocused = true

/** Follows the window's focus, and opens the session of a notification that is clicked. Gives back its undo. */
export function startNotifications({ api, view }: Root): () => void {
  if (!canNotify(api)) return () => {}
  api.getWindowFocusState().then(
    (isFocused) => (isWindowFocused = isFocused),
    () => {},
  )
  const undos = [
    api.onWindowFocusChange((isFocused) => (isWindowFocused = isFocused)),
    api.onNotificationNavigate(({ sessionId }) => view.showSession(sessionId)),
  ]
  api.refreshBadge().catch(() => {})
  return () => undos.forEach((undo) => undo())
}

/** A server without windows offers none. */
function canNotify(api: Root['api']): boolean {
  return api.isChannelAvailable('notification:show')
}

/** Of the window's server, unless the workspace is named. */
export function showSessionNotification(
  { api, store }: Root,
  session: Session,
  preview?: string,
  namedWorkspaceId?: string,
): void {
  // Its own, also when this window has moved on from it meanwhile. Another machine's server has other ids, though one
  // may be known here, as when a home folder was copied there.
  const isKnown =
    !store.get(windowServerUrlAtom) && store.get(workspacesAtom).some(({ id }) => id === session.workspaceId)
  const ownId = isKnown ? session.workspaceId : store.get(windowWorkspaceIdAtom)
  const workspaceId = namedWorkspaceId ?? ownId
  if (!store.get(notificationsEnabledAtom) || !workspaceId || !canNotify(api)) return
  const body = preview || i18n.t('notification.newMessageBody')
  const shortBody = body.length > MAX_BODY_CHARS ? `${cutText(body, MAX_BODY_CHARS - 3)}...` : body
  const title = session.name || i18n.t('notification.newMessage')
  if (!isWindowFocused) api.showNotification(title, shortBody, workspaceId, session.id).catch(() => {})
  // A chat on the page speaks for itself.
  else if (!isChatShown(session.id)) speak(`${title}: ${shortBody}`)
}

export function notifyOfAnswer(root: Root, session: Session): void {
  if (session.hidden) return
  const { text } = readTurnEnd(session.messages)
  showSessionNotification(root, session, cutText(text, MAX_BODY_CHARS))
}
