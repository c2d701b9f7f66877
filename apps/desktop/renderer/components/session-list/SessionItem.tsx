/*
 * Turns one session record into a row: status and indicators before the title, matches, flag or
 * time after it, and label badges below. EntityRow does the layout and gets the interaction props
 * passed through, while SessionItem decides what fills its slots. Rows are memoized, so the list
 * hands over plain numbers and booleans, and shared callbacks come through the list's context. The
 * same row offers the single-session menu or the batch menu, depending on whether it is part of a
 * multi-selection.
 */
import { Spinner } from '@lumet/ui/controls/Spinner'
import { cn } from '@lumet/ui/lib/cn'
import { Flag, MessageCircle, Send, ShieldAlert } from 'lucide-react'
import { useAtomValue } from 'jotai'
import { memo } from 'react'
import { useTranslation } from 'react-i18next'
import { messagingBindingsBySessionAtom } from '@/atoms/messaging'
import { labelsAtom } from '@/atoms/page-cells'
import type { SessionMeta } from '@/atoms/session-meta'
import { EntityRow } from '@/components/entity-list/EntityRow'
import type { RowInteractions } from '@/components/entity-list/use-entity-list-interactions'
import { MessagingPlatformIcon, PLATFORM_NAMES } from '@/components/messaging/MessagingPlatformIcon'
import { useMinute } from '@/hooks/use-minute'
import { hasKnownLabel } from '@/lib/sessions/session-labels'
import { formatSessionRelativeTime } from '@/lib/sessions/session-time'
import { getSessionPreviewText, getSessionTitle } from '@/lib/sessions/session-title'
import { BatchSessionMenu } from './BatchSessionMenu'
import { HighlightedText } from './HighlightedText'
import { SessionBadges } from './SessionBadges'
import { SessionMenu } from './SessionMenu'
import { useSessionListContext } from './session-list-context'
import { SessionStatusIcon } from './SessionStatusIcon'
import { useAreLabelsShown } from './use-are-labels-shown'

export interface SessionItemProps extends RowInteractions {
  session: SessionMeta
  isFirstInGroup: boolean
  /** In narrow windows a second line tells what the session is about. */
  showPreview: boolean
  searchQuery: string
  /**
   * The list works this out for each row. As a number it compares by value, so a new result map
   * redraws only the rows whose count differs.
   */
  matchCount: number
  /** Somebody must answer a request of the agent. */
  hasPendingPrompt: boolean
}

/** One session of the list. It is drawn again only when something in its own record changes. */
export const SessionItem = memo(function SessionItem(props: SessionItemProps) {
  const { session, searchQuery, isInMultiSelect, isFirstInGroup, showPreview } = props
  const { onRename } = useSessionListContext()
  const labels = useAtomValue(labelsAtom)
  // The hook must stay on the left of the &&, where it runs on every render; on the right it would
  // be skipped for some sessions and break React's order of hooks. A session whose labels are all
  // unknown gets no badge row.
  const hasBadges = useAreLabelsShown() && hasKnownLabel(session, labels)
  // Shared by both single-session menus, with the session already bound to the rename callback.
  const menu = { session, onRename: () => onRename(session) }
  return (
    <EntityRow
      {...props}
      icon={
        <>
          <SessionStatusIcon session={session} />
          <Indicators {...props} />
        </>
      }
      title={<HighlightedText text={getSessionTitle(session)} query={searchQuery} />}
      titleClassName={session.isAsyncOperationOngoing ? 'shimmer-text' : undefined}
      titleTrailing={
        (props.matchCount > 0 || session.isFlagged || session.lastMessageAt) && <TitleTrailing {...props} />
      }
      subtitle={showPreview && getSessionPreviewText(session)}
      badges={hasBadges && <SessionBadges session={session} />}
      showSeparator={!isFirstInGroup}
      menuContent={isInMultiSelect ? <BatchSessionMenu /> : <SessionMenu {...menu} />}
      contextMenuContent={
        isInMultiSelect ? (
          <BatchSessionMenu hideMetadataActions />
        ) : (
          <SessionMenu {...menu} hideMetadataActions />
        )
      }
    />
  )
})

/** Grows out of nothing, so that the title doesn't jump aside. */
function Indicators({ session, hasPendingPrompt }: SessionItemProps) {
  const { t } = useTranslation()
  const bindings = useAtomValue(messagingBindingsBySessionAtom).get(session.id) ?? []
  // Several bindings on one platform give one icon. The platform also serves as the React key
  // below, which has to be unique.
  const platforms = [...new Set(bindings.map(({ platform }) => platform))]
  // A pending prompt takes the place of the spinner: a session that is processing but waits for an
  // answer shows the shield alone. Conditions that fail leave false or undefined in the array, and
  // the filter at the end removes them, so that the length counts only icons that are drawn.
  const icons = [
    session.isProcessing && !hasPendingPrompt && (
      <span key="busy" role="img" aria-label={t('pet.notify.running')} className="flex">
        <Spinner className="size-3" />
      </span>
    ),
    session.hasUnread && (
      <MessageCircle
        key="unread"
        aria-label={t('session.unread')}
        className="size-3 fill-current text-accent-text"
      />
    ),
    session.lastMessageRole === 'plan' && (
      <Send key="plan" aria-label={t('turnCard.plan')} className="size-3 text-success-text" />
    ),
    hasPendingPrompt && (
      <ShieldAlert key="prompt" aria-label={t('chat.waitsForYou')} className="size-3 text-info-text" />
    ),
    ...platforms.map((platform) => (
      <span
        key={platform}
        className="flex"
        title={t('session.boundToChat', { platform: PLATFORM_NAMES[platform] })}
      >
        <MessagingPlatformIcon platform={platform} size={12} />
      </span>
    )),
  ].filter(Boolean)
  // Each icon is 12 pixels wide with a gap of 6, hence 18 for each: two icons need 30 and may take
  // 36. The width has to be a number for the transition to run, and with no icons it is 0. A
  // larger icon or gap needs a larger factor, or the last icon is cut off.
  return (
    <div
      className={cn(
        'flex gap-1.5 overflow-hidden transition-all duration-200 ease-out',
        icons.length === 0 && '-ml-1.5 opacity-0',
      )}
      style={{ maxWidth: icons.length * 18 }}
    >
      {icons}
    </div>
  )
}

/**
 * Only one of three things is shown, in this order: match count, flag, time. A flagged session
 * with 3 matches shows its time and the 3, but no flag; without matches it shows the flag and no
 * time.
 */
function TitleTrailing({ session, matchCount, isSelected }: SessionItemProps) {
  const { t } = useTranslation()
  if (matchCount > 0) {
    return (
      <span className="flex items-center gap-1.5">
        {/* An automation's chats of a year differ in nothing else. */}
        {session.lastMessageAt && <RelativeTime time={session.lastMessageAt} />}
        <span
          aria-label={t('session.matchesFound', { count: matchCount })}
          className={cn(
            'rounded-sm px-1.5 py-px text-2xs font-medium text-foreground',
            isSelected ? 'bg-yellow-400/60' : 'bg-yellow-400/30',
          )}
        >
          {matchCount}
        </span>
      </span>
    )
  }
  if (session.isFlagged) {
    return <Flag aria-label={t('sidebar.flagged')} className="size-3 fill-current text-info-text" />
  }
  return session.lastMessageAt ? <RelativeTime time={session.lastMessageAt} /> : null
}

/**
 * The hook is called in this small component so that a new minute redraws the text and not the
 * whole row.
 */
function RelativeTime({ time }: { time: number }) {
  return formatSessionRelativeTime(time, useMinute())
}
