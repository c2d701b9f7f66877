import type {
  AutomationCondition,
  StateCondition,
  TimeCondition,
  VALID_WEEKDAYS,
} from '../automations-schema'

/** A list of conditions nested this deep, or deeper, never holds. */
export const MAX_CONDITION_DEPTH_EXCLUSIVE = 8

export interface ConditionContext {
  /** Of the event. */
  payload: object
  /** The chat as it is now: an event tells little more of it than the change. */
  session?: object
  /** For time conditions without a zone of their own. */
  matcherTimezone?: string
  now?: Date
}

/** These fields name a change; the payload has its new and its old value. */
const TRANSITION_FIELDS = new Map([
  ['permissionMode', { to: 'newMode', from: 'oldMode' }],
  ['sessionStatus', { to: 'newState', from: 'oldState' }],
])

export function evaluateConditions(
  conditions: readonly AutomationCondition[],
  context: ConditionContext,
): boolean {
  return conditions.every((condition) => evaluateCondition(condition, context, 0))
}

export function evaluateCondition(
  condition: AutomationCondition,
  context: ConditionContext,
  depth: number,
): boolean {
  if (depth >= MAX_CONDITION_DEPTH_EXCLUSIVE) return false
  if (condition.condition === 'time') return evaluateTimeCondition(condition, context)
  if (condition.condition === 'state') return evaluateStateCondition(condition, context)
  const holds = (inner: AutomationCondition): boolean => evaluateCondition(inner, context, depth + 1)
  if (condition.condition === 'and') return condition.conditions.every(holds)
  return condition.conditions.some(holds) === (condition.condition === 'or')
}

export function evaluateTimeCondition(
  { after, before, weekday = [], timezone }: TimeCondition,
  { matcherTimezone, now = new Date() }: ConditionContext,
): boolean {
  const time = getTimeInTimezone(now, timezone || matcherTimezone)
  if (weekday.length > 0 && !weekday.includes(time.weekday)) return false
  const start = after === undefined ? 0 : parseTimeToMinutes(after)
  const end = before === undefined ? Infinity : parseTimeToMinutes(before)
  // A window that ends before it begins goes on past midnight.
  return start <= end
    ? start <= time.minutes && time.minutes < end
    : start <= time.minutes || time.minutes < end
}

export function parseTimeToMinutes(time: string): number {
  const [hours, minutes] = time.split(':').map(Number)
  return hours! * 60 + minutes!
}

type Weekday = (typeof VALID_WEEKDAYS)[number]

export function getTimeInTimezone(now: Date, timezone?: string): { minutes: number; weekday: Weekday } {
  const parts = new Map(
    createClock(timezone)
      .formatToParts(now)
      .map(({ type, value }) => [type, value]),
  )
  const weekday = parts.get('weekday')!.toLowerCase() as Weekday
  return { minutes: parseTimeToMinutes(`${parts.get('hour')}:${parts.get('minute')}`), weekday }
}

function createClock(timeZone?: string): Intl.DateTimeFormat {
  const parts = { hour: '2-digit', minute: '2-digit', weekday: 'short', hourCycle: 'h23' } as const
  try {
    return new Intl.DateTimeFormat('en-US', { ...parts, timeZone })
  } catch {
    // A zone that this machine doesn't know.
    return new Intl.DateTimeFormat('en-US', parts)
  }
}

export function evaluateStateCondition(
  condition: StateCondition,
  { payload, session = {} }: ConditionContext,
): boolean {
  const { field } = condition
  const transition = TRANSITION_FIELDS.get(field) ?? { to: field, from: field }
  const read = (name: string, from = payload): unknown =>
    Object.hasOwn(from, name) ? (from as Record<string, unknown>)[name] : undefined
  if ('from' in condition || 'to' in condition) {
    return (
      !('to' in condition && !isSameValue(read(transition.to), condition.to)) &&
      !('from' in condition && !isSameValue(read(transition.from), condition.from))
    )
  }
  const value = read(transition.to) ?? read(field, session)
  if (condition.contains !== undefined) return Array.isArray(value) && value.includes(condition.contains)
  if ('not_value' in condition) return value !== undefined && !isSameValue(value, condition.not_value)
  return 'value' in condition && isSameValue(value, condition.value)
}

/** Lists and objects are never the same, not even as a copy. */
function isSameValue(value: unknown, wanted: unknown): boolean {
  return value === wanted && (typeof value !== 'object' || value === null)
}
