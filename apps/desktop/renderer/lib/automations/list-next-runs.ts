import { computeNextRuns } from '@lumet/shared/automations/matching/next-runs'
import { serverNow, serverTimeZone } from '@lumet/ui/lib/server-clock'
import type { AutomationListItem } from './automation-item'

/** When a scheduled automation runs next, by the clock of the server that runs it. */
export function listNextRuns(automation: AutomationListItem, count: number): Date[] {
  const { cron, timezone, conditions, problem } = automation
  if (!cron || problem) return []
  return computeNextRuns(cron, count, timezone ?? serverTimeZone(), new Date(serverNow()), conditions)
}
