/*
 * Picks the one text of an event that a matcher's expression is tested against. Agent events go
 * through a table that names an input field, app events through a switch over the payload. A
 * missing value becomes an empty string in both.
 */
import type { AppEvent, AutomationEventPayload, DadudEvent } from '../automation-events'
import type { DadudEventInput } from './dadud-event-input'

const FIELD_BY_DADUD_EVENT: Partial<Record<DadudEvent, 'tool_name' | 'message' | 'source' | 'dadud_type'>> = {
  PreToolUse: 'tool_name',
  PostToolUse: 'tool_name',
  PostToolUseFailure: 'tool_name',
  PermissionRequest: 'tool_name',
  Notification: 'message',
  SessionStart: 'source',
  SubagentStart: 'dadud_type',
  SubagentStop: 'dadud_type',
}

/** The text that a matcher's expression is held against. */
export function getMatchValueForSdkInput(event: DadudEvent, input: DadudEventInput): string {
  const field = FIELD_BY_DADUD_EVENT[event]
  // An event outside the table leaves `field` undefined and ends in the same empty string.
  return (field && input[field]) ?? ''
}

/** The same for an event of the app. */
export function getMatchValue(event: AppEvent, payload: AutomationEventPayload): string {
  switch (event) {
    case 'LabelAdd':
    case 'LabelRemove':
      return payload.label ?? ''
    case 'PermissionModeChange':
      return payload.newMode ?? ''
    case 'FlagChange':
      // A missing flag reads as "false", so `^false$` matches it too.
      return String(payload.isFlagged ?? false)
    case 'SessionStatusChange':
      return payload.newState ?? ''
    case 'LabelConfigChange':
    case 'SchedulerTick':
      return ''
  }
}
