/*
 * Shows one session: a header with title and menu, then the chat, a loading failure or a notice,
 * and the SQL console. ChatPage sets the key, and SessionPage combines the shown session with the
 * state of message loading to choose what is drawn. Header and chat are memoized and take few
 * props, so a redraw of SessionPage passes them by while those props stay the same.
 */
import { IconButton } from '@lumet/ui/controls/IconButton'
import { Flag, Info } from 'lucide-react'
import { memo, useEffect, useLayoutEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { SessionMeta } from '@/atoms/session-meta'
import { PanelHeader } from '@/components/ui/PanelHeader'
import { ChatDisplay } from '@/components/chat/ChatDisplay'
import { SqlConsole } from '@/components/chat/SqlConsole'
import { SessionInfoPopover } from '@/components/session-info/SessionInfoPopover'
import { RenameSessionDialog } from '@/components/session-list/RenameSessionDialog'
import { SessionMenu } from '@/components/session-list/SessionMenu'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { useShownSession } from '@/hooks/use-shown-session'
import { getConversationKey } from '@/lib/sessions/renamed-sessions'
import { rendererPerf } from '@/lib/logging/renderer-perf'
import { getSessionTitle } from '@/lib/sessions/session-title'
import { ChatNotice, LoadingFailure } from './chat/ChatNotice'
import { useMessageLoading } from './chat/use-message-loading'
import { useViewingReport } from './chat/use-viewing-report'

export interface ChatPageProps {
  sessionId: string
}

/** The page of one session. */
export const ChatPage = memo(function ChatPage({ sessionId }: ChatPageProps) {
  // A new key mounts the page afresh and drops its state, such as an open rename dialog. Ids that
  // yield the same key keep the page mounted, so the code below must also cope with a changed
  // sessionId.
  return <SessionPage key={getConversationKey(sessionId)} sessionId={sessionId} />
})

function SessionPage({ sessionId }: ChatPageProps) {
  const { t } = useTranslation()
  const shown = useShownSession(sessionId)
  const loading = useMessageLoading(sessionId)
  const { full, meta, session } = shown
  // The first record with a non-empty name gives the title. If full has the name '' and meta has
  // 'Sales', meta is taken; if neither has one, getSessionTitle works from session.
  const named = [full, meta].find((record) => record?.name) ?? session
  // Either record suffices: with `||`, a false in full does not hide a true in meta. The same
  // holds for isBusy.
  const isFlagged = full?.isFlagged || meta?.isFlagged
  const isBusy = full?.isAsyncOperationOngoing || meta?.isAsyncOperationOngoing
  useSwitchMarks(sessionId, full !== null, !shown.isLoading)

  // A loading error takes the place of the chat just while no messages are there; with some
  // loaded, the chat stays. Without a session the space is empty until isMissing is set. The
  // console stands outside this choice and is mounted in each case.
  return (
    <>
      <SessionHeader
        title={named ? getSessionTitle(named) : t('chat.session')}
        isFlagged={isFlagged}
        isBusy={isBusy}
        meta={meta}
      />
      {session && loading.error && !full?.messages.length ? (
        <LoadingFailure error={loading.error} retry={loading.retry} />
      ) : session ? (
        <SessionChat sessionId={sessionId} />
      ) : (
        shown.isMissing && <ChatNotice title={t('chat.sessionNoLongerExists')} />
      )}
      <SqlConsole sessionId={sessionId} />
    </>
  )
}

interface SessionHeaderProps {
  title: string
  isFlagged?: boolean
  isBusy?: boolean
  /** With it, the title opens the session's menu. */
  meta: SessionMeta | undefined
}

const SessionHeader = memo(function SessionHeader({ title, isFlagged, isBusy, meta }: SessionHeaderProps) {
  const { t } = useTranslation()
  // Kept here because the dialog is drawn beside the header, not inside the menu that opens it. It
  // also needs meta, and is not drawn without it.
  const [isRenaming, setRenaming] = useState(false)
  const { leadingAction, rightSidebarButton, isCompactMode } = useAppShellContext()
  return (
    <>
      <PanelHeader
        title={title}
        titleMenu={
          meta && (
            <SessionMenu
              session={meta}
              onRename={() => setRenaming(true)}
              hideShareAction
              hideMessagingAction
              hideStatusAction
              hideSendAction
            />
          )
        }
        badge={isFlagged && <Flag className="size-3 shrink-0 fill-current text-info-text" />}
        leadingAction={leadingAction}
        actions={
          // Elsewhere it stands above the composer.
          isCompactMode &&
          meta && (
            <SessionInfoPopover
              sessionId={meta.id}
              presentation="drawer"
              trigger={<IconButton icon={Info} label={t('session.info')} />}
            />
          )
        }
        rightSidebarButton={rightSidebarButton}
        isRegeneratingTitle={isBusy}
      />
      {isRenaming && meta && <RenameSessionDialog session={meta} onClose={() => setRenaming(false)} />}
    </>
  )
})

/** What streams into the session draws only the parts again that show it. */
const SessionChat = memo(function SessionChat({ sessionId }: ChatPageProps) {
  const { t } = useTranslation()
  const { onSendMessage, isCompactMode } = useAppShellContext()
  // Called here and not in SessionPage, so it runs just while the chat itself is drawn, not beside
  // a failure or a notice.
  useViewingReport(sessionId)
  return (
    <ChatDisplay
      sessionId={sessionId}
      sendMessage={(...message) => onSendMessage(sessionId, ...message)}
      isCompact={isCompactMode}
      emptyStateLabel={t('chat.emptyTitle')}
    />
  )
})

/** For the measuring of how long a change to another session takes. */
function useSwitchMarks(sessionId: string, isPresent: boolean, isReady: boolean): void {
  // Layout effects run before the passive effects below, so this mark comes first even when the
  // session is already loaded at mounting.
  useLayoutEffect(() => rendererPerf.markSessionSwitch(sessionId, 'panel.mounted'), [sessionId])
  useEffect(() => {
    if (isPresent) rendererPerf.markSessionSwitch(sessionId, 'session.loaded')
  }, [sessionId, isPresent])
  useEffect(() => {
    // A session that is present but still loading has its 'session.loaded' mark and waits here for
    // the rest.
    if (!isPresent || !isReady) return
    rendererPerf.markSessionSwitch(sessionId, 'data.ready')
    // The measurement ends in the next frame instead of at once. If the session or its state
    // changes before that, the cleanup cancels the frame and the end is not reported for it.
    const frame = requestAnimationFrame(() => rendererPerf.endSessionSwitch(sessionId))
    return () => cancelAnimationFrame(frame)
  }, [sessionId, isPresent, isReady])
}
