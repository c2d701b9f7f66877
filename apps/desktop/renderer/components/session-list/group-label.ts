/*
 * Turns the key of a session group into the text of its header. The grouping mode decides how the
 * key is read: as a status id with a prefix, or as a date that is compared with today in local
 * time.
 */
import { getDateLocale, i18n } from '@lumet/shared/i18n/setup'
import type { StatusConfig } from '@lumet/shared/statuses/status-types'
import type { ChatGroupingMode, SessionGroup } from '@/lib/session-groups'
import { getStatusLabel } from '@/lib/status-label'
import { findStatus } from './SessionStatusIcon'

/** The header of a group: its day, or its status. */
export function getGroupLabel(
  { key }: SessionGroup,
  groupingMode: ChatGroupingMode,
  statuses: StatusConfig[],
): string | undefined {
  if (groupingMode === 'none') return undefined
  // The key `status-done` looks up the status `done`.
  if (groupingMode === 'status') return getStatusLabel(findStatus(statuses, key.slice('status-'.length)))
  const day = new Date(key)
  const today = new Date()
  // Day 0 is valid here: on the first of March it gives the last day of February.
  const yesterday = new Date(today.getFullYear(), today.getMonth(), today.getDate() - 1)
  if (day.toDateString() === today.toDateString()) return i18n.t('common.today')
  if (day.toDateString() === yesterday.toDateString()) return i18n.t('common.yesterday')
  // With `undefined` the formatter leaves out the year, so only days of another year show it.
  const year = day.getFullYear() === today.getFullYear() ? undefined : 'numeric'
  return day.toLocaleDateString(getDateLocale(), { month: 'short', day: 'numeric', year })
}
