import { useTranslation } from 'react-i18next'
import { useMinute } from './use-minute'

const MINUTE = 60_000

/** How long ago it was, in words; "Never" for what has not been. */
export function useAgo(time?: number): string {
  const { t } = useTranslation()
  const now = useMinute()
  if (!time) return t('common.never')
  const minutes = Math.floor((now - time) / MINUTE)
  if (minutes < 1) return t('common.justNow')
  if (minutes < 60) return t('time.minutesAgo', { count: minutes })
  const hours = Math.floor(minutes / 60)
  return hours < 24
    ? t('time.hoursAgo', { count: hours })
    : t('time.daysAgo', { count: Math.floor(hours / 24) })
}
