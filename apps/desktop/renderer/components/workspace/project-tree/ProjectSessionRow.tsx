/*
 * Draws one session as a button with its title, time and marks for flagged, waiting, running and
 * unread. The row is memoized, and the parts that change often are narrowed down: the selection to
 * a boolean per row, the time to a component of its own. The data attributes on the button are
 * what the tree's context menu reads to find the session.
 */
import { Spinner } from '@lumet/ui/controls/Spinner'
import { cn } from '@lumet/ui/lib/cn'
import { Flag, ShieldAlert } from 'lucide-react'
import { atom, useAtomValue } from 'jotai'
import { memo, useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import type { SessionMeta } from '@/atoms/session-meta'
import { usePendingCredential, usePendingPermission } from '@/contexts/app-shell-context'
import { useMinute } from '@/hooks/use-minute'
import { formatSessionRelativeTime } from '@/lib/sessions/session-time'
import { getSessionTitle } from '@/lib/sessions/session-title'
import { focusedSessionIdAtom } from '@/navigation/panel-stack'

interface ProjectSessionRowProps {
  workspaceId: string
  session: SessionMeta
  /** The window shows its workspace, and hears at once what its agent asks. */
  isInWindow: boolean
  /**
   * The ids are passed in so that one function can serve all rows. A new function on each drawing
   * would defeat the memo.
   */
  onSelect: (workspaceId: string, sessionId: string) => void
}

/** One session under its workspace. */
export const ProjectSessionRow = memo(function ProjectSessionRow(props: ProjectSessionRowProps) {
  const { workspaceId, session, isInWindow, onSelect } = props
  const { t } = useTranslation()
  const isSelected = useIsSelected(session.id, isInWindow)
  const { id, isFlagged, isProcessing, isAsking, hasUnread, lastMessageAt } = session
  const title = getSessionTitle(session)
  const permission = usePendingPermission(id)
  const credential = usePendingCredential(id)
  // In the window's workspace the pending requests themselves decide. For others there is just the
  // session's own record, and isAsking counts there only while the session is processing. A
  // waiting session shows the shield instead of the spinner.
  const isWaiting = isInWindow ? !!(permission ?? credential) : isProcessing && isAsking
  // The time is chosen with a ternary, since a lastMessageAt of 0 before && would be drawn as the
  // text 0.
  return (
    <button
      type="button"
      data-session={id}
      data-session-workspace={workspaceId}
      title={title}
      aria-current={isSelected || undefined}
      onClick={() => onSelect(workspaceId, id)}
      className={cn(
        'relative flex h-7 w-full items-center gap-1.5 rounded-md pr-2 pl-7 text-left text-sm transition-colors hover:bg-foreground/5 active:bg-foreground/9 data-menu-open:bg-foreground/5',
        isSelected && 'bg-foreground/8 hover:bg-foreground/8',
      )}
    >
      {isFlagged && (
        <Flag
          aria-label={t('sidebar.flagged')}
          className="absolute left-2.5 size-3 fill-current text-info-text"
        />
      )}
      {isWaiting && (
        <ShieldAlert aria-label={t('chat.waitsForYou')} className="size-3 shrink-0 text-info-text" />
      )}
      {isProcessing && !isWaiting && (
        <span role="img" aria-label={t('pet.notify.running')} className="flex shrink-0">
          <Spinner className="size-3" />
        </span>
      )}
      <span className={cn('min-w-0 flex-1 truncate', hasUnread ? 'font-medium' : 'text-foreground/80')}>
        {title}
      </span>
      {lastMessageAt ? (
        <span className="shrink-0 text-xs text-muted-foreground tabular-nums">
          <RelativeTime time={lastMessageAt} />
        </span>
      ) : null}
      {hasUnread && (
        <span
          role="img"
          aria-label={t('session.unread')}
          className="size-1.5 shrink-0 rounded-full bg-accent"
        />
      )}
    </button>
  )
})

/** Each row looks for itself: only those of the old and the new session are drawn again. */
function useIsSelected(id: string, isInWindow: boolean): boolean {
  // The atom must be kept between drawings, or each one would subscribe to a new atom. Jotai
  // redraws on a changed value: when the focus goes from session A to B, the atom of C stays false
  // and its row is left alone.
  return useAtomValue(
    useMemo(() => atom((get) => isInWindow && get(focusedSessionIdAtom) === id), [id, isInWindow]),
  )
}

/**
 * Apart from the row, so that a new minute redraws this text and not the whole button.
 */
function RelativeTime({ time }: { time: number }) {
  // Drawn again when the language changes.
  useTranslation()
  return formatSessionRelativeTime(time, useMinute())
}
