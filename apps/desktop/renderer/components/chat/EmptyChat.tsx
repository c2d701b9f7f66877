import { useTranslation } from 'react-i18next'
import { useChat } from '@/contexts/chat-context'

export interface EmptyChatProps {
  /** The heading; null for none. */
  emptyStateTitle?: string | null
  /** In place of the hint that a compact chat shows. */
  emptyStateLabel?: string
}

/** What stands above the composer until something was said. */
export function EmptyChat({ emptyStateTitle, emptyStateLabel }: EmptyChatProps) {
  const { t } = useTranslation()
  const { isCompact } = useChat()
  if (!isCompact) {
    return (
      emptyStateTitle !== null && (
        <h2 className="animate-rise-in px-6 pb-6 text-center text-2xl font-semibold tracking-tight text-balance select-none">
          {emptyStateTitle ?? t('chat.emptyTitle')}
        </h2>
      )
    )
  }
  return (
    <div className="m-auto p-6 text-center text-sm text-muted-foreground select-none">
      <p className="text-base font-medium text-foreground">
        {emptyStateLabel ?? t('editPopover.whatToChange')}
      </p>
      {!emptyStateLabel && <p className="mt-1">{t('editPopover.justDescribe')}</p>}
    </div>
  )
}
