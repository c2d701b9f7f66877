/*
 * Shows the chats bound to one messaging platform, each with a button to unbind it and, when its
 * session is known, one to open that session. Bindings and session details both come from shared
 * atoms and are joined by session id on each render. The component keeps no state of its own:
 * unbinding only calls the desktop API, and the list follows the atom.
 */
import type { MessagingPlatform } from '@lumet/shared/protocol/messaging-types'
import { Button } from '@lumet/ui/controls/Button'
import { useAtomValue } from 'jotai'
import { onFirstClick } from '@lumet/ui/lib/first-click'
import { nameWith } from '@lumet/ui/lib/name-with'
import { useTranslation } from 'react-i18next'
import { messagingBindingsAtom } from '@/atoms/messaging'
import { sessionMetaMapAtom } from '@/atoms/sessions'
import { getSessionTitle } from '@/lib/sessions/session-title'
import { navigate, routes } from '@/navigation/navigate'
import { orSayWhyNot } from '@/operations/say-why-not'

/** The chats of a platform that talk to sessions, the newest first. */
export function BoundChats({ platform }: { platform: MessagingPlatform }) {
  const { t } = useTranslation()
  const metas = useAtomValue(sessionMetaMapAtom)
  // `filter` returns a new array, so the in-place `sort` leaves the atom's own array untouched. A
  // binding created at 200 comes before one created at 100.
  const bindings = useAtomValue(messagingBindingsAtom)
    .filter((binding) => binding.platform === platform)
    .sort((a, b) => b.createdAt - a.createdAt)
  // Without bindings there is no list at all, and so no stray border in the card. This return has
  // to stay below the hooks, which must run on every render.
  if (bindings.length === 0) return null
  return (
    <ul className="mx-4 border-t border-border py-2">
      {bindings.map(({ id, sessionId, channelName, channelId }) => {
        // Undefined when the map has no such session. The row then shows the chat name alone and
        // offers no open button, but the chat can still be unbound.
        const session = metas.get(sessionId)
        const chatName = channelName ?? channelId
        return (
          <li key={id} className="flex items-center gap-2 py-1">
            <span className="min-w-0 flex-1 truncate text-sm">
              {session ? getSessionTitle(session) : chatName}
              {/* A session can have several chats. */}
              {session && <span className="ml-2 text-muted-foreground">{chatName}</span>}
            </span>
            {session && (
              <Button
                variant="ghost"
                size="sm"
                aria-label={nameWith(t('settings.messaging.bindings.openSession'), getSessionTitle(session))}
                onClick={() => void navigate(routes.view.allSessions(sessionId))}
              >
                {t('settings.messaging.bindings.openSession')}
              </Button>
            )}
            <Button
              variant="ghost"
              size="sm"
              aria-label={nameWith(t('settings.messaging.bindings.unbind'), chatName)}
              className="text-destructive-text"
              onClick={onFirstClick(
                () => void orSayWhyNot(window.desktopApi.unbindMessagingBinding(id), 'common.error'),
              )}
            >
              {t('settings.messaging.bindings.unbind')}
            </Button>
          </li>
        )
      })}
    </ul>
  )
}
