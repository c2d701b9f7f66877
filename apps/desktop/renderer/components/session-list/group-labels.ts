/*
 * Prepares the wording of group headers once and returns a function that gives the label for a
 * key. Day names and both date formats are made in advance, so a call only looks up or formats.
 * The present day is fixed when the function is made: one that is kept past midnight still has the
 * old day as today.
 */
import { getDateLocale, i18n } from '@lumet/shared/i18n/setup'
import type { StatusConfig } from '@lumet/shared/statuses/status-types'
import { serverNow } from '@lumet/ui/lib/server-clock'
import type { ChatGroupingMode } from '@/navigation/session-groups'
import { getSessionStatusDisplayLabel } from '@/lib/sessions/status-label'
import { findStatus } from './SessionStatusIcon'

/** Words the headers of groups: their day or their status. */
export function createGroupLabels(groupingMode: ChatGroupingMode, statuses: StatusConfig[] = []) {
  if (groupingMode === 'none') return () => undefined
  if (groupingMode === 'status') {
    return (key: string) => getSessionStatusDisplayLabel(findStatus(statuses, key.slice('status-'.length)))
  }
  const now = new Date(serverNow())
  // A key finds its name only if it is the exact ISO string of a local midnight. Day 0 rolls back
  // into the month before.
  const startOf = (day: number) => new Date(now.getFullYear(), now.getMonth(), day).toISOString()
  const names = new Map([
    [startOf(now.getDate()), i18n.t('common.today')],
    [startOf(now.getDate() - 1), i18n.t('common.yesterday')],
  ])
  const [thisYear, otherYear] = [undefined, 'numeric' as const].map(
    (year) => new Intl.DateTimeFormat(getDateLocale(), { month: 'short', day: 'numeric', year }),
  )
  return (key: string) => {
    const day = new Date(key)
    return names.get(key) ?? (day.getFullYear() === now.getFullYear() ? thisYear : otherYear)!.format(day)
  }
}
