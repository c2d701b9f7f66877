/*
 * Follows an automation from the raw content of its file to the words on the screen: parsing,
 * schedules, conditions, next runs, and the results of tests and runs. Nearly all expectations are
 * the English texts themselves, so a changed translation fails here too. The tests share the
 * language of i18n and the server clock; whichever test changes one sets it back before it ends,
 * since later ones build on it.
 */
import { i18n, setupI18n } from '@lumet/shared/i18n/setup'
import { setServerClock } from '@lumet/ui/lib/server-clock'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { AutomationListItem } from './automation-item'
import { flattenConditions } from './describe-conditions'
import { describeCron } from './describe-cron'
import { toExecutionEntry, toTestResult } from './execution-entries'
import { parseAutomationsConfig } from './read-automations'
import { formatRuns } from './run-times'
import { summariseAutomation } from './summarise-automation'

// Has to come before the tests, since they compare translated texts.
setupI18n()
const prompt = (text: string) => ({ type: 'prompt', prompt: text })

// Of the four under LabelAdd, the first is no record and the third has no action that can run, so
// those at 1 and 3 remain. Stop holds no list and adds nothing.
test('damaged automations are left out alone, and the others keep their places', () => {
  const automations = {
    LabelAdd: [
      null,
      {
        id: 'aa11bb',
        enabled: false,
        permissionMode: 'auto',
        actions: [{ type: 'beep' }, prompt('Run @tidy now')],
      },
      { matcher: 5, actions: [{ type: 'prompt' }, null] },
      { actions: [{ type: 'webhook', url: `https://example.com/${'x'.repeat(40)}` }] },
    ],
    Sideways: [{ name: 'Odd', conditions: 'none', actions: [prompt('')] }],
    Stop: 'soon',
  }
  const items = parseAutomationsConfig({ automations })
  // The number in a made-up id counts the items before it, while matcherIndex is the place in the
  // file: LabelAdd-1 stands at 3. An empty prompt is still a string, so Sideways keeps its action.
  expect(
    items.map(({ id, hasStoredId, matcherIndex, name, enabled }) => [
      id,
      hasStoredId,
      matcherIndex,
      name,
      enabled,
    ]),
  ).toEqual([
    ['aa11bb', true, 1, 'tidy prompt', false],
    ['LabelAdd-1', false, 3, `Webhook POST https://example.com/${'x'.repeat(7)}...`, true],
    ['Sideways-2', false, 0, 'Odd', true],
  ])
  expect(items[2]!.conditions).toBeUndefined()
  // The path to the automation is cut from the message, which thus begins with the field. The
  // missing id and matcher text of the others count as no problem.
  expect(items.map(({ problem }) => problem)).toEqual([
    expect.stringMatching(/^permissionMode: /),
    undefined,
    'The event Sideways sets nothing off',
  ])
  // Content of the wrong shape gives an empty list and throws nothing.
  for (const content of [null, 'text', [], { automations: [1] }]) {
    expect(parseAutomationsConfig(content)).toEqual([])
  }
})

// Where a phrase would lose a part, the expression itself is expected. A step of 45 does not
// divide 60: it would run at :00 and :45, then again after 15 minutes.
test.each([
  ['* * * * *', 'Every minute'],
  ['*/15 * * * *', 'Every 15 minutes'],
  ['*/15 9-17 * * 1-5', '*/15 9-17 * * 1-5'],
  ['0 * * * *', 'Every hour at :00'],
  ['5 * * * 1', '5 * * * 1'],
  ['0 9 * * 1-5', 'Weekdays at 09:00'],
  ['30 7 * * 3', 'At 07:30 (weekday: 3)'],
  ['0 0 1 * *', 'Monthly on day 1 at 00:00'],
  ['0 0 1 6 *', '0 0 1 6 *'],
  ['0 9 L * *', '0 9 L * *'],
  ['*/45 * * * *', '*/45 * * * *'],
  ['0 9 * *', 'Invalid schedule'],
])('the schedule %s reads: %s', (expression, text) => {
  expect(describeCron(expression)).toBe(text)
})

// The rows show a group labelled by its first child, a change without a start told as "from any",
// a time without limits, and an entry that is no record.
test('conditions are told in words, whatever the file holds', async () => {
  const label = (contains: string) => ({ condition: 'state', field: 'labels', contains })
  const rows = flattenConditions([
    { condition: 'time', weekday: ['mon', 'tue'], after: '09:00', timezone: 'UTC' },
    {
      condition: 'or',
      conditions: [label('a'), { condition: 'state', field: 'isFlagged', not_value: true }],
    },
    { condition: 'not', conditions: [{ condition: 'time' }] },
    { condition: 'state', field: 'sessionStatus', to: 'done' },
    null,
  ])
  expect(rows.map(({ label, description }) => `${label}: ${description}`)).toEqual([
    'Time: mon, tue after 09:00 (UTC)',
    'State: has label "a" or not flagged',
    'Time: not any time',
    'State: session status changed from any to done',
    'Condition: unknown condition',
  ])
  // German takes its weekday names from the platform instead of the file. English is set again for
  // the tests below.
  await i18n.changeLanguage('de')
  const night = { condition: 'time', weekday: ['mon', 'tue'], before: '06:00' }
  expect(flattenConditions([night])).toEqual([{ label: 'Zeit', description: 'Mo, Di vor 06:00' }])
  await i18n.changeLanguage('en')
})

// Vienna is an hour ahead of UTC in winter, so the second run falls on January 1 there and both
// dates tell their year. In UTC both stay in 2026, and the year is left out.
test('next runs are told by the clock of their zone, with the year where it changes', () => {
  const runs = ['2026-12-31T22:30:00Z', '2026-12-31T23:30:00Z'].map((time) => new Date(time))
  expect(formatRuns(runs, 'UTC')).toEqual(['Dec 31 22:30', 'Dec 31 23:30'])
  expect(formatRuns(runs, 'Europe/Vienna', 'short')).toEqual([
    'Thu, Dec 31, 2026 23:30',
    'Fri, Jan 1, 2027 00:30',
  ])
})

test('without a zone, the next run is that of the server’s clock', () => {
  const cron = { event: 'SchedulerTick', cron: '0 9 * * *', enabled: true } as AutomationListItem
  setServerClock(0, 'Asia/Tokyo')
  // The dot before AM stands for whichever kind of space the platform's formatter puts there.
  expect(summariseAutomation(cron)).toMatch(/9:00.AM.*Tokyo/)
  setServerClock(0)
  expect(summariseAutomation(cron)).not.toContain('Tokyo')
})

// From noon on December 31, 2027, the next run is on Saturday, January 1. That is less than six
// days off, so neither date nor year is told, and the same holds for the Monday that the condition
// asks for.
test('the next run is told by its weekday alone also when that is in the next year', () => {
  vi.useFakeTimers({ now: new Date(2027, 11, 31, 12) })
  onTestFinished(() => void vi.useRealTimers())
  const cron = { event: 'SchedulerTick', cron: '0 9 * * *', enabled: true } as AutomationListItem
  expect(summariseAutomation(cron)).toMatch(/Sat,? 9:00/)
  expect(summariseAutomation(cron)).not.toContain('2028')
  const conditions: AutomationListItem['conditions'] = [{ condition: 'time', weekday: ['mon'] }]
  expect(summariseAutomation({ ...cron, conditions })).toContain('Mon')
})

test('a test fails with its first failure, and a history line tells what was called', () => {
  const hook = {
    type: 'webhook',
    url: 'u',
    statusCode: 0,
    success: false,
    error: 'Timed out',
    duration: 30,
  } as const
  const session = { type: 'prompt', success: true, sessionId: 's', duration: 12 } as const
  // One failure is enough for an error, but the durations of both actions are added: 30 + 12 = 42.
  expect(toTestResult([hook, session])).toEqual({ state: 'error', stderr: 'Timed out', duration: 42 })
  // A total of 0 is left out, and toEqual takes an undefined field for a missing one.
  expect(toTestResult([{ ...session, duration: 0 }])).toEqual({ state: 'success' })
  expect(toTestResult([{ ...session, isAtWork: true }])).toEqual({ state: 'idle' })
  expect(toTestResult([])).toMatchObject({ state: 'error', stderr: 'No actions to execute' })
  const webhook = { method: 'PUT', url: 'https://a.example', statusCode: 502, durationMs: 9, attempts: 3 }
  expect(toExecutionEntry({ id: 'a', ts: 5, ok: false, webhook }, 'Stop')).toMatchObject({
    id: 'a-5',
    status: 'error',
    actionSummary: 'Webhook PUT https://a.example (3 attempts)',
  })
})
