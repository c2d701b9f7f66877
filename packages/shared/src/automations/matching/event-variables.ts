import { isSecretOfApp } from '../../mcp/blocked-env'
import type { AppEvent, AutomationEventPayload, DadudEvent } from '../automation-events'
import type { DadudEventInput } from './dadud-event-input'

/** These are under names of their own. */
const PAYLOAD_SKIP_KEYS = ['sessionId', 'sessionName', 'workspaceId', 'timestamp', 'since']

/** What an automation's actions may name of an event, unchanged. A schedule has its own time zone, or this machine's. */
export function buildBaseEventEnv(
  event: AppEvent,
  payload: AutomationEventPayload,
  timezone?: string,
): Map<string, string> {
  const { sessionId, sessionName, workspaceId } = payload
  const env = new Map([
    ['LUMET_EVENT', event],
    ['LUMET_EVENT_DATA', JSON.stringify(payload)],
  ])
  if (sessionId) env.set('LUMET_SESSION_ID', sessionId)
  if (sessionName) env.set('LUMET_SESSION_NAME', sessionName)
  if (workspaceId) env.set('LUMET_WORKSPACE_ID', workspaceId)
  if (sessionId || sessionName) {
    const session = { ...(sessionId && { id: sessionId }), ...(sessionName && { name: sessionName }) }
    env.set('LUMET_SESSION_METADATA', JSON.stringify(session))
  }
  for (const [name, value] of listPayloadVariables(payload)) env.set(name, String(value))
  if (event === 'SchedulerTick') {
    const [date = '', time = ''] = readClock(new Date(payload.timestamp), timezone).split(' ')
    env.set('LUMET_LOCAL_DATE', date).set('LUMET_LOCAL_TIME', time)
  }
  return env
}

/** Such as "2026-12-31 23:05". */
function readClock(time: Date, timeZone?: string): string {
  try {
    return time.toLocaleString('sv-SE', { timeZone, dateStyle: 'short', timeStyle: 'short' })
  } catch {
    // A zone that this machine doesn't know.
    return readClock(time)
  }
}

/** `newState` becomes `LUMET_NEW_STATE`. */
function listPayloadVariables(payload: AutomationEventPayload): [name: string, value: unknown][] {
  return Object.entries(payload)
    .filter(([field, value]) => value !== undefined && !PAYLOAD_SKIP_KEYS.includes(field))
    .map(([field, value]) => [`LUMET_${field.replace(/[A-Z]/g, '_$&').toUpperCase()}`, value])
}

/**
 * For prompts and labels: all that the process has but the app's secrets, which a conversation would keep, and the event's
 * variables with their texts escaped, since people put them into commands.
 */
export function buildEnvFromPayload(
  event: AppEvent,
  payload: AutomationEventPayload,
  timezone?: string,
): Map<string, string> {
  const env = new Map([...cleanEnv(), ...buildBaseEventEnv(event, payload, timezone)])
  if (payload.sessionName) env.set('LUMET_SESSION_NAME', sanitizeForShell(payload.sessionName))
  for (const [name, value] of listPayloadVariables(payload)) {
    if (typeof value === 'string') env.set(name, sanitizeForShell(env.get(name)!))
  }
  return env
}

function cleanEnv(): Map<string, string> {
  const entries = Object.entries(process.env).filter(
    (entry): entry is [string, string] => entry[1] !== undefined && !isSecretOfApp(entry[0]),
  )
  return new Map(entries)
}

const TOOL_FIELDS = ['tool_name', 'tool_input', 'tool_response'] as const
const DADUD_FIELDS = ['dadud_id', 'dadud_type'] as const
const FIELDS_BY_DADUD_EVENT: Partial<Record<DadudEvent, readonly (keyof DadudEventInput)[]>> = {
  PreToolUse: TOOL_FIELDS,
  PostToolUse: TOOL_FIELDS,
  PostToolUseFailure: ['tool_name', 'tool_input', 'error'],
  UserPromptSubmit: ['prompt'],
  SessionStart: ['source', 'model'],
  SubagentStart: DADUD_FIELDS,
  SubagentStop: DADUD_FIELDS,
  Notification: ['message', 'title'],
}

/** The same for an event of an agent. */
export function buildEnvFromSdkInput(event: DadudEvent, input: DadudEventInput): Map<string, string> {
  const env = cleanEnv().set('LUMET_EVENT', event)
  for (const field of FIELDS_BY_DADUD_EVENT[event] ?? []) {
    const value = input[field]
    if (!value) continue
    const text = typeof value === 'string' ? value : JSON.stringify(value)
    env.set(`LUMET_${field.toUpperCase()}`, sanitizeForShell(text))
  }
  return env
}

export function sanitizeForShell(text: string): string {
  return text
    .replace(/[\\`$"']/g, '\\$&')
    .replaceAll('\n', '\\n')
    .replaceAll('\r', '\\r')
}
