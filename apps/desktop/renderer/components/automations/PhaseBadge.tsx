/*
 * Turns an event name into a coloured badge: the event's category picks a timing word and a colour
 * from a table, and the word completes a translation key.
 */
import { useTranslation } from 'react-i18next'
import { Info_Badge, type BadgeColor } from '@/components/info/Info_Badge'
import { getEventCategory, type EventCategory } from '@/lib/automations/automation-events'

/**
 * The table is partial on purpose of its type: a category without a row gets the neutral `event`
 * badge below. The first string is the tail of an `automations.timing.` key, so a new one needs
 * its translation too.
 */
const PHASES: Partial<Record<EventCategory, [timing: string, color: BadgeColor]>> = {
  scheduled: ['scheduled', 'success'],
  'dadud-pre': ['before', 'warning'],
  'dadud-post': ['after', 'success'],
  'dadud-error': ['onError', 'destructive'],
}

/** Whether an automation runs before or after what starts it. */
export function PhaseBadge({ event }: { event: string }) {
  const { t } = useTranslation()
  const [timing, color] = PHASES[getEventCategory(event)] ?? ['event', 'default' as const]
  return <Info_Badge color={color}>{t(`automations.timing.${timing}`)}</Info_Badge>
}
