import { computeNextRuns } from '@lumet/shared/automations/matching/next-runs'
import { serverNow, serverTimeZone } from '@lumet/ui/lib/server-clock'
import type { AutomationListItem } from './automation-item'

/** When a scheduled automation runs next, by the clock of the server that runs it. */
export function listNextRuns({ cron, timezone, conditions }: AutomationListItem, count: number): Date[] {
  if (!cron) return []
  return computeNextRuns(cron, count, timezone ?? serverTimeZone(), new Date(serverNow()), conditions)
}
