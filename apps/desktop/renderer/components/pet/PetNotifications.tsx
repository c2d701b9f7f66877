/*
 * Lists the session news it is given, one row per item, with an icon and text for its kind and the
 * session's title. A click on a row asks the app to focus that session, and a failure of that call
 * is ignored. The button that dismisses a row lies beside the row's button, not inside it, so
 * dismissing does not also focus the session. Order and filtering are left to the caller.
 */
import { cn } from '@lumet/ui/lib/cn'
import { useAtomValue } from 'jotai'
import { Check, Clock, LoaderCircle, TriangleAlert, X, type LucideIcon } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { sessionMetaMapAtom } from '@/atoms/sessions'
import type { PetNotificationKind } from '@/lib/pet/session-cards'
import { getSessionTitle } from '@/lib/sessions/session-title'
import type { PetNotificationList } from './use-pet-news'

/**
 * Icon and classes for each kind. Only the running one spins; the others are white signs on a
 * coloured disc.
 */
const ICONS: Record<PetNotificationKind, [icon: LucideIcon, look: string]> = {
  running: [LoaderCircle, 'animate-spin text-muted-foreground'],
  success: [Check, 'rounded-full bg-success p-0.5 text-white'],
  error: [TriangleAlert, 'rounded-full bg-destructive p-0.5 text-white'],
  pending: [Clock, 'rounded-full bg-info p-0.5 text-white'],
}

/** What is new in which session; a click leads there. */
export function PetNotifications({ items, dismiss }: PetNotificationList) {
  const { t } = useTranslation()
  // Needed for the titles only: a session that is not in the map still gets its row, just without
  // a title.
  const metas = useAtomValue(sessionMetaMapAtom)
  return (
    <ul className="flex max-h-[300px] w-[300px] flex-col gap-1.5 overflow-y-auto p-2">
      {items.map(({ sessionId, kind }, index) => {
        // The first item gets the "latest" badge by its index alone, so the caller must put the
        // newest first. The session id is the row's key, so a session may appear only once.
        const [Icon, look] = ICONS[kind]
        const session = metas.get(sessionId)
        return (
          <li key={sessionId} className="group relative">
            <button
              type="button"
              onClick={() => void window.desktopApi.petFocusSession(sessionId).catch(() => {})}
              className="flex w-full items-center gap-2 rounded-lg border border-border/60 bg-background px-3 py-2 pr-8 text-left text-sm hover:bg-foreground/3"
            >
              <Icon className={cn('size-4 shrink-0', look)} />
              <span className="shrink-0">{t(`pet.notify.${kind}`)}</span>
              {session && <span className="truncate text-muted-foreground">{getSessionTitle(session)}</span>}
              {index === 0 && (
                <span className="ml-auto shrink-0 rounded-full bg-foreground/8 px-1.5 text-[11px] text-muted-foreground">
                  {t('pet.notify.latest')}
                </span>
              )}
            </button>
            <button
              type="button"
              aria-label={t('pet.notify.dismiss')}
              onClick={() => dismiss(sessionId)}
              className="absolute top-1 right-1 rounded-full p-1 text-muted-foreground opacity-0 group-hover:opacity-100 hover:bg-foreground/8 focus-visible:opacity-100"
            >
              <X className="size-3" />
            </button>
          </li>
        )
      })}
    </ul>
  )
}
