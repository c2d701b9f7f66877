import { i18n } from '@lumet/shared/i18n/setup'
import type { AutomationListItem } from './automation-item'

export type EventCategory =
  | 'scheduled'
  | 'label'
  | 'permission'
  | 'flag'
  | 'todo'
  | 'dadud-pre'
  | 'dadud-post'
  | 'dadud-error'
  | 'session'
  | 'other'

/** Raised by the app, under all names that files use. */
const APP_EVENTS = new Map<string, EventCategory>([
  ['LabelAdd', 'label'],
  ['LabelRemove', 'label'],
  ['LabelConfigChange', 'label'],
  ['PermissionModeChange', 'permission'],
  ['FlagChange', 'flag'],
  ['TodoStateChange', 'todo'],
  ['SessionStatusChange', 'todo'],
])

/** Raised by agents. */
const DADUD_EVENTS = new Map<string, EventCategory>([
  ['PreToolUse', 'dadud-pre'],
  ['PostToolUse', 'dadud-post'],
  ['PostToolUseFailure', 'dadud-error'],
  ['Notification', 'session'],
  ['UserPromptSubmit', 'dadud-pre'],
  ['SessionStart', 'session'],
  ['SessionEnd', 'dadud-post'],
  ['Stop', 'dadud-post'],
  ['SubagentStart', 'dadud-pre'],
  ['SubagentStop', 'dadud-post'],
  ['PreCompact', 'dadud-pre'],
  ['PermissionRequest', 'permission'],
  ['Setup', 'dadud-pre'],
])

export function getEventCategory(event: string): EventCategory {
  if (event === 'SchedulerTick') return 'scheduled'
  return APP_EVENTS.get(event) ?? DADUD_EVENTS.get(event) ?? 'other'
}

export function getEventDisplayName(event: string): string {
  return getEventCategory(event) === 'other' ? event : i18n.t(`automations.event.${event}`)
}

export type AutomationType = 'scheduled' | 'event' | 'agentic'

/** Those of the type, or all. What ran last stands first. */
export function listAutomations(
  automations: AutomationListItem[],
  type?: AutomationType,
): AutomationListItem[] {
  return automations
    .filter(({ event }) => !type || getAutomationType(event) === type)
    .sort((a, b) => (b.lastExecutedAt ?? 0) - (a.lastExecutedAt ?? 0))
}

/** How many there are of each type. */
export function countAutomationTypes(automations: AutomationListItem[]): Record<AutomationType, number> {
  const counts = { scheduled: 0, event: 0, agentic: 0 }
  for (const { event } of automations) {
    const type = getAutomationType(event)
    if (type) counts[type]++
  }
  return counts
}

/** The one that is open, or the first, stands in for one that is gone, and while none is chosen. */
export function findShownAutomation(
  listed: AutomationListItem[],
  chosenId?: string,
  openId?: string,
): AutomationListItem | undefined {
  const find = (id?: string) => listed.find((item) => item.id === id)
  return find(chosenId) ?? find(openId) ?? listed[0]
}

/** An event that nobody knows is of no type. */
function getAutomationType(event: string): AutomationType | undefined {
  if (event === 'SchedulerTick') return 'scheduled'
  if (APP_EVENTS.has(event)) return 'event'
  return DADUD_EVENTS.has(event) ? 'agentic' : undefined
}
