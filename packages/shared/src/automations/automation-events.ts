/** Raised by the app. */
export const APP_EVENTS = [
  'LabelAdd',
  'LabelRemove',
  'LabelConfigChange',
  'PermissionModeChange',
  'FlagChange',
  'SessionStatusChange',
  'SchedulerTick',
] as const

/** Raised by agents. */
const DADUD_EVENTS = [
  'PreToolUse',
  'PostToolUse',
  'PostToolUseFailure',
  'Notification',
  'UserPromptSubmit',
  'SessionStart',
  'SessionEnd',
  'Stop',
  'SubagentStart',
  'SubagentStop',
  'PreCompact',
  'PermissionRequest',
  'Setup',
] as const

export type DadudEvent = (typeof DADUD_EVENTS)[number]
export type AppEvent = (typeof APP_EVENTS)[number]
export type AutomationEvent = AppEvent | DadudEvent

/** Names that older files use, and what they are called now. */
export const DEPRECATED_EVENT_ALIASES = new Map<string, AutomationEvent>([
  ['TodoStateChange', 'SessionStatusChange'],
])

export const VALID_EVENTS: readonly string[] = [
  ...APP_EVENTS,
  ...DADUD_EVENTS,
  ...DEPRECATED_EVENT_ALIASES.keys(),
]

/** Agents' events set nothing off, nor does a name that nobody knows. */
export function setsOffAutomations(event: string): boolean {
  return APP_EVENTS.some((name) => name === event) || DEPRECATED_EVENT_ALIASES.has(event)
}

/** Their payload tells the old value beside the new one. */
export const TRANSITION_EVENTS: readonly string[] = ['PermissionModeChange', 'SessionStatusChange']

/** What is known of an event of the app. A matcher's conditions and the actions' variables are made of it. */
export interface AutomationEventPayload {
  sessionId?: string
  sessionName?: string
  workspaceId: string
  timestamp: number
  labels?: string[]
  label?: string
  oldMode?: string
  newMode?: string
  isFlagged?: boolean
  oldState?: string
  newState?: string
  localTime?: string
  utcTime?: string
  /** Schedules of the minutes from then on are due, too. */
  since?: number
}
