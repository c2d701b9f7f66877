import { i18n } from '@lumet/shared/i18n/setup'
import { serverNow, serverTimeZone } from '@lumet/ui/lib/server-clock'
import { getEventDisplayName } from './automation-events'
import type { AutomationListItem } from './automation-item'
import { describeCron } from './describe-cron'
import { listNextRuns } from './list-next-runs'

/** So long a weekday alone says which day it is. */
const SIX_DAYS_MS = 6 * 24 * 60 * 60 * 1000

/** When it runs, in a few words. To be asked anew with each drawing, since the next run soon lies in the past. */
export function summariseAutomation(automation: AutomationListItem): string {
  const { event, cron, timezone, matcher, enabled } = automation
  if (cron) {
    if (!enabled) return describeCron(cron)
    const zone = timezone ?? serverTimeZone()
    const [next] = listNextRuns(automation, 1)
    if (!next) return `Cron: ${cron}${timezone ? ` (${timezone})` : ''}`
    const isFar = next.getTime() - serverNow() > SIX_DAYS_MS
    const time = next.toLocaleString(i18n.language, {
      weekday: 'short',
      ...(isFar && { month: 'short', day: 'numeric' }),
      // A leap day may be years away.
      ...(isFar && next.getFullYear() !== new Date(serverNow()).getFullYear() && { year: 'numeric' }),
      hour: 'numeric',
      minute: '2-digit',
      timeZone: zone,
    })
    const city = zone.split('/').at(-1)!.replaceAll('_', ' ')
    return i18n.t('automations.summaryNextRun', { time, city })
  }
  if (matcher) return i18n.t('automations.summaryMatches', { pattern: matcher })
  return i18n.t('automations.summaryEvent', { event: getEventDisplayName(event) })
}
