/*
 * Shows the chat and SQL console for a session that does not exist yet, both under one fixed draft
 * id. useFirstSend handles the first message and gets callbacks to show the new session and to ask
 * whether this page is still shown. Meanwhile two hooks fill atoms: one with the options that fit
 * the list's filter, one with the workspace's current settings.
 */
import type { CreateSessionOptions } from '@lumet/shared/protocol/session-requests'
import { useAtomValue, useSetAtom, useStore } from 'jotai'
import { useEffect, useLayoutEffect, useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { draftPlaceAtom } from '@/atoms/draft-session'
import { NEW_SESSION_DRAFT_ID, workspaceSettingsAtom } from '@/atoms/page-cells'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { ChatDisplay } from '@/components/chat/ChatDisplay'
import { SqlConsole } from '@/components/chat/SqlConsole'
import { PanelHeader } from '@/components/ui/PanelHeader'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { isNewChatShown, showBegunSession } from '@/navigation/new-chat-panel'
import type { SessionFilter } from '@/navigation/navigation-types'
import { useFirstSend } from './chat/use-first-send'

export interface DraftChatPageProps {
  /** Of the list beside it: the new session shall stand in it. */
  filter?: SessionFilter
}

/** The page of a chat that begins with its first message. Until then there is no session. */
export function DraftChatPage({ filter }: DraftChatPageProps) {
  const { t } = useTranslation()
  const { leadingAction, rightSidebarButton, isCompactMode } = useAppShellContext()
  const store = useStore()
  const sendMessage = useFirstSend({
    draftId: NEW_SESSION_DRAFT_ID,
    // Both callbacks read the store when they are called, so they see the navigation of that
    // moment and not that of the last render.
    show: (sessionId) => showBegunSession(store, sessionId),
    isShown: () => isNewChatShown(store),
  })
  useDraftPlace(filter)
  useFreshDefaults()
  return (
    <>
      <PanelHeader
        title={t('session.newSession')}
        leadingAction={leadingAction}
        rightSidebarButton={rightSidebarButton}
      />
      <ChatDisplay
        sessionId={NEW_SESSION_DRAFT_ID}
        sendMessage={sendMessage}
        isCompact={isCompactMode}
        emptyStateLabel={t('chat.emptyTitle')}
      />
      <SqlConsole sessionId={NEW_SESSION_DRAFT_ID} />
    </>
  )
}

function useDraftPlace(filter: SessionFilter | undefined): void {
  const setPlace = useSetAtom(draftPlaceAtom)
  // A label filter with labelId 'bug' gives { labels: ['bug'] }; '__all__' names no single label
  // and gives {}, as does a missing filter. The memo keeps the object the same for the same
  // filter, so the effect below does not run again.
  const place = useMemo((): CreateSessionOptions => {
    if (filter?.kind === 'state') return { sessionStatus: filter.stateId }
    return filter?.kind === 'label' && filter.labelId !== '__all__' ? { labels: [filter.labelId] } : {}
  }, [filter])
  // Set before the browser paints, so the place is stored before the user can send from the new
  // view.
  useLayoutEffect(() => setPlace(place), [place, setPlace])
}

/** The workspace's defaults may have changed since the window read them. */
function useFreshDefaults(): void {
  const workspaceId = useAtomValue(windowWorkspaceIdAtom)
  const setSettings = useSetAtom(workspaceSettingsAtom)
  useEffect(() => {
    if (!workspaceId) return
    // Belongs to this run of the effect. An answer that arrives after the workspace changed or the
    // page closed is dropped, and does not overwrite newer settings.
    let isCurrent = true
    // A failed request is just logged, and the settings already in the atom stay in use.
    window.desktopApi.getWorkspaceSettings(workspaceId).then(
      (settings) => isCurrent && setSettings(settings),
      (error: unknown) => {
        void window.desktopApi.debugLog('[DraftChatPage] Failed to load workspace settings:', String(error))
      },
    )
    return () => {
      isCurrent = false
    }
  }, [workspaceId, setSettings])
}
