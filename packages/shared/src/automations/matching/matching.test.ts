/*
 * Runs tables of cases through `matcherMatches`, with `fires` adding a common payload, for
 * expressions, schedules and conditions. Further tests cover variables in prompts, mentions and
 * the next runs of a schedule. The clock is faked before each test and set to a fixed moment where
 * the outcome depends on it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AppEvent, AutomationEventPayload } from '../automation-events'
import type { AutomationCondition, AutomationMatcher } from '../automations-schema'
import { buildEnvFromPayload, buildEnvFromSdkInput } from './event-variables'
import { expandEnvVars } from './expand-variables'
import { matcherMatches } from './matcher-matches'
import { computeNextRuns } from './next-runs'
import { parsePromptReferences } from './prompt-references'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

/**
 * With `due::1` in the list, `contains: 'due'` still fails: whole elements are compared, not parts
 * of them.
 */
const base = { workspaceId: 'w', timestamp: 0, sessionId: 's', labels: ['urgent', 'due::1'] }

/**
 * Spread last, the case's own fields replace those of `base`. `actions` can stay empty, as
 * matching doesn't read it.
 */
function fires(event: AppEvent, matcher: Partial<AutomationMatcher>, payload: object = {}): boolean {
  return matcherMatches({ actions: [], ...matcher }, event, { ...base, ...payload })
}

// `SchedulerTick` is false here for want of a cron expression, whatever `.*` would match.
// LabelConfigChange has an empty text, so `x` fails while no expression at all passes.
test.each<[AppEvent, string | undefined, Partial<AutomationEventPayload>, boolean]>([
  ['LabelAdd', 'urgent', { label: 'urgent-review' }, true],
  ['LabelAdd', 'urgent', { label: 'Urgent' }, false],
  ['LabelConfigChange', 'x', {}, false],
  ['LabelConfigChange', undefined, {}, true],
  ['FlagChange', '^false$', { isFlagged: false }, true],
  ['PermissionModeChange', '^safe$', { newMode: 'safe' }, true],
  ['SessionStatusChange', '(', { newState: 'done' }, false],
  ['SchedulerTick', '.*', {}, false],
])('%s with the expression %s', (event, matcher, payload, expected) => {
  expect(fires(event, { matcher }, payload)).toBe(expected)
  expect(fires(event, { matcher, enabled: false }, payload)).toBe(false)
})

// Budapest is two hours ahead of UTC in July, so 07:00Z is 09:00 there; July 4th is a Saturday,
// outside `1-5`. On March 29th there is no 02:30, and the run is expected in the minute when the
// clocks jump. An unknown zone gives no run, though the schedule names every minute.
test.each([
  ['0 9 * * 1-5', 'Europe/Budapest', '2026-07-01T07:00:59Z', true],
  ['0 9 * * 1-5', 'Europe/Budapest', '2026-07-01T07:01:00Z', false],
  ['0 9 * * 1-5', 'Europe/Budapest', '2026-07-04T07:00:00Z', false],
  ['*/15 * * * *', undefined, '2026-07-01T07:45:00Z', true],
  // The clocks of that night go from 2 to 3.
  ['30 2 * * *', 'Europe/Budapest', '2026-03-29T01:00:00Z', true],
  ['* * * * *', 'Mars/Base', '2026-07-01T07:45:00Z', false],
])('%s in %s at %s', (cron, timezone, now, expected) => {
  vi.setSystemTime(now)
  expect(fires('SchedulerTick', { cron, timezone })).toBe(expected)
})

/**
 * With no arguments this holds at any time: the window starts at 0 and ends at Infinity.
 */
const at = (after?: string, before?: string, more: object = {}): AutomationCondition => ({
  condition: 'time',
  after,
  before,
  ...more,
})
/**
 * Only the operators written out become keys. That matters because `from` and `to` are looked for
 * with `in`, where a key set to undefined would count as well.
 */
const state = (field: string, operator: object): AutomationCondition => ({
  condition: 'state',
  field,
  ...operator,
})
/**
 * The innermost condition of `nest(7)` is evaluated at depth 7, the last one allowed; that of
 * `nest(8)` reaches 8 and is false.
 */
const nest = (depth: number): AutomationCondition =>
  depth === 0 ? at() : { condition: 'and', conditions: [nest(depth - 1)] }

// A Friday, at 23:30 in UTC.
test.each<[AutomationCondition, boolean]>([
  [at('22:00', '06:00', { timezone: 'UTC' }), true],
  [at('23:31', '06:00', { timezone: 'UTC' }), false],
  [at('23:30', '23:30', { timezone: 'UTC' }), false],
  [at(undefined, '23:30', { timezone: 'UTC' }), false],
  [at('08:00', '09:00'), true],
  [at('08:00', '09:00', { weekday: ['sat'] }), true],
  [at('08:00', '09:00', { weekday: ['fri'] }), false],
  [state('sessionStatus', { from: 'todo', to: 'done' }), true],
  [state('sessionStatus', { from: 'done' }), false],
  [state('sessionStatus', { value: 'done' }), true],
  [state('sessionStatus', { not_value: 'done' }), false],
  [state('labels', { contains: 'urgent' }), true],
  [state('labels', { contains: 'due' }), false],
  [state('isFlagged', { value: 'true' }), false],
  [state('missing', { not_value: 1 }), false],
  [{ condition: 'not', conditions: [state('x', { value: 1 }), state('y', { value: 1 })] }, true],
  [{ condition: 'not', conditions: [state('x', { value: 1 }), at()] }, false],
  [{ condition: 'or', conditions: [state('x', { value: 1 }), at()] }, true],
  [nest(7), true],
  [nest(8), false],
])('the condition %j', (condition, expected) => {
  // In Tokyo, the matcher's zone, this is 08:30 on Saturday, so `sat` holds and `fri` doesn't. A
  // condition's own UTC zone wins over that: 23:30 is minute 1410, inside 22:00 to 06:00 because
  // 1320 <= 1410, while a window from 23:30 to 23:30 is empty.
  vi.setSystemTime('2026-07-03T23:30:00Z')
  const payload = { oldState: 'todo', newState: 'done', isFlagged: true }
  const matcher = { timezone: 'Asia/Tokyo', conditions: [condition] }
  // For `sessionStatus`, `from` reads `oldState`, and `to` and `value` read `newState`. Values are
  // compared strictly, so the text "true" isn't the flag true, and a missing field fails even
  // `not_value`.
  expect(fires('SessionStatusChange', matcher, payload)).toBe(expected)
})

test('a prompt names variables of the event, escaped, and of the process, but no secrets', () => {
  vi.stubEnv('CITY', 'Győr')
  vi.stubEnv('LUMET_WH_TOKEN', 'secret')
  vi.stubEnv('LUMET_SERVER_TOKEN', 'secret')
  const payload = { ...base, sessionName: 'A "b" $CITY', newState: 'done', isFlagged: true }
  const env = buildEnvFromPayload('SessionStatusChange', payload)
  const expand = (text: string): string => expandEnvVars(text, env)
  // `$5`, a lone `$` and `${}` stay as written: a bare name can't begin with a digit, and braces
  // need something between them.
  expect(expand('$LUMET_EVENT ${LUMET_NEW_STATE}, $LUMET_LABELS. $5 $ ${}')).toBe(
    'SessionStatusChange done, urgent,due::1. $5 $ ${}',
  )
  // The `$CITY` within the session name is escaped and not expanded, since inserted text isn't
  // searched again.
  expect(expand('$LUMET_SESSION_NAME in $CITY$UNSET')).toBe('A \\"b\\" \\$CITY in Győr')
  expect(expand('$LUMET_IS_FLAGGED$LUMET_WH_TOKEN$LUMET_SERVER_TOKEN')).toBe('true')
  // The event data stays unescaped; with its quotes escaped once more it would no longer parse as
  // JSON.
  expect(JSON.parse(expand('$LUMET_EVENT_DATA'))).toEqual(payload)

  const call = { hook_event_name: 'PreToolUse', tool_name: 'Bash', tool_input: { command: 'ls' } } as const
  const ofAgent = buildEnvFromSdkInput('PreToolUse', call)
  expect(expandEnvVars('$LUMET_TOOL_NAME $LUMET_TOOL_INPUT$LUMET_WH_TOKEN', ofAgent)).toBe(
    'Bash {\\"command\\":\\"ls\\"}',
  )
})

test('mentions begin a word, with a letter', () => {
  expect(parsePromptReferences('Ask @Sales-DB now (@crm too), me@home, @9x and @Sales-db')).toEqual([
    'sales-db',
    'crm',
  ])
})

test('an expression that would take years holds for nothing, and holds nobody up', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // The nested `+` can split sixty letters in a vast number of ways, and the final `!` makes each
  // of them fail.
  expect(fires('LabelAdd', { matcher: '^(([a-z:]+)-?)+$' }, { label: `${'a'.repeat(60)}!` })).toBe(false)
})

test('a schedule tells day and time by its own zone', () => {
  // `localTime` would also become LUMET_LOCAL_TIME, but the clock's time is set after the
  // payload's fields and replaces "12:00".
  const tick = { workspaceId: 'w', timestamp: Date.UTC(2026, 11, 31, 23, 5), localTime: '12:00' }
  const read = (timezone: string) => {
    const env = buildEnvFromPayload('SchedulerTick', tick, timezone)
    return `${env.get('LUMET_LOCAL_DATE')} ${env.get('LUMET_LOCAL_TIME')}`
  }
  expect(['Asia/Shanghai', 'America/New_York'].map(read)).toEqual(['2027-01-01 07:05', '2026-12-31 18:05'])
})

// Berlin is one hour ahead of UTC in winter, so Monday, January 4th begins at 23:00Z on the 3rd.
// February 29th first falls on a Monday in 2044, after 2028, 2032, 2036 and 2040 have failed. The
// condition of state can't hold without a payload, and offers no time of day to skip to, so the
// search ends.
test.each<[string, AutomationCondition[], string | undefined]>([
  ['* * * * *', [{ condition: 'time', weekday: ['mon'] }], '2027-01-03T23:00'],
  [
    '* * * * *',
    [{ condition: 'time', weekday: ['mon'], after: '09:10', before: '09:15' }],
    '2027-01-04T08:10',
  ],
  [
    '*/5 * * * *',
    [{ condition: 'not', conditions: [{ condition: 'time', before: '22:00' }] }],
    '2027-01-01T21:00',
  ],
  ['0 9 29 2 *', [{ condition: 'time', weekday: ['mon'] }], '2044-02-29T08:00'],
  ['0 9 * * *', [{ condition: 'state', field: 'isFlagged', value: true }], undefined],
])('the next run of %s is the first at which its conditions hold: %j', (cron, conditions, next) => {
  const [run] = computeNextRuns(cron, 1, 'Europe/Berlin', new Date('2027-01-01T12:00:00Z'), conditions)
  expect(run?.toISOString().slice(0, 16)).toBe(next)
})
