/*
 * Feeds messages to `evaluateAutoLabels` with labels built in memory, and checks the number
 * conversion and the rule check by themselves. Matches are compared as `labelId::value` texts, so
 * that one string shows both the label and its value. The spy on `console.warn` is shared by the
 * tests and set up anew for each.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { evaluateAutoLabels } from './auto-label-evaluation'
import { normalizeNumber, validateAutoLabelRule } from './auto-label-rules'
import type { AutoLabelRule, LabelConfig } from './label-types'

const warn = vi.spyOn(console, 'warn')
beforeEach(() => void warn.mockImplementation(() => {}))
afterEach(() => warn.mockReset())

const label = (id: string, ...autoRules: AutoLabelRule[]): LabelConfig => ({ id, name: id, autoRules })
const entries = (message: string, ...labels: LabelConfig[]) =>
  evaluateAutoLabels(message, labels).map(({ labelId, value }) => `${labelId}::${value}`)

// In the template row `$0` gives `a`, the unused group 2 and the absent group 9 give nothing, and
// the lone `$` stays: `a---$`. The last row has 16 different letters, of which the first ten come
// back, each once.
test.each<[string, AutoLabelRule, string, string[]]>([
  ['the first group', { pattern: 'ticket (\\d+)' }, 'Ticket 12 and ticket 13', ['x::12', 'x::13']],
  ['the whole match without groups', { pattern: 'urgent' }, 'URGENT!', ['x::URGENT']],
  ['a template', { pattern: '(a)(b)?', valueTemplate: '$0-$2-$9-$' }, 'a', ['x::a---$']],
  ['flags that leave out "i"', { pattern: 'up', flags: 'g' }, 'UP', []],
  ['flags without "g"', { pattern: '[ab]', flags: 'i' }, 'A b', ['x::A', 'x::b']],
  ['matches of no length', { pattern: 'q*' }, 'ab', ['x::']],
  ['code, which is left out', { pattern: 'bug' }, '`bug` ```\nbug\n``` b', []],
  ['repeats', { pattern: '\\w' }, 'aaaabcdefghijklmnop', [...'abcdefghij'].map((c) => `x::${c}`)],
])('a rule gives %s', (_what, rule, message, expected) => {
  expect(entries(message, label('x', rule))).toEqual(expected)
})

test('a rule that fails or never ends leaves the others their turn', () => {
  const start = performance.now()
  // After 5000 letters the `!` keeps `$` from matching, so the nested repetition would try a vast
  // number of splits. `done` sits in a child label after both bad rules, so finding it shows that
  // the walk went on and went down.
  const found = entries(
    `${'a'.repeat(5000)}! done`,
    label('broken', { pattern: '(' }),
    // The rule check does not see the inner repetition here.
    label('endless', { pattern: '((a+))+$' }),
    { ...label('parent'), children: [label('child', { pattern: 'done' })] },
  )
  expect(found).toEqual(['child::done'])
  expect(performance.now() - start).toBeLessThan(20_000)
  expect(warn.mock.calls.map(([line]) => line as string)).toEqual([
    '[AutoLabel] Invalid regex for label "broken": (',
    '[AutoLabel] Invalid regex for label "endless": ((a+))+$',
  ])
})

// `1.005 * 1000` is 1004.9999999999999 in floating point, yet 1005 is expected. The 400 nines
// exceed the range of a number, so that text comes back unchanged.
test.each([
  ['$1,234.50', '1234.5'],
  ['2.5k', '2500'],
  ['1.2345k', '1234.50'],
  ['1.005k', '1005'],
  ['3 M', '3000000'],
  ['12abc', '12'],
  ['.5k', '0.5'],
  ['-$5', '-$5'],
  ['abc', 'abc'],
  [`${'9'.repeat(400)}k`, `${'9'.repeat(400)}k`],
])('the number text %s', (raw, expected) => {
  expect(normalizeNumber(raw)).toBe(expected)
})

test.each([
  ['(', 1, 0],
  ['(a+)+', 1, 0],
  ['(a+){2}', 1, 0],
  ['(a|b)*', 0, 0],
  ['(a+)?', 0, 0],
  ['abc', 0, 1],
  ['(?:abc)', 0, 1],
])('the check of %s', (pattern, errors, warnings) => {
  const check = validateAutoLabelRule(pattern)
  // Warnings leave a rule valid; errors alone decide.
  expect([check.errors.length, check.warnings.length, check.valid]).toEqual([errors, warnings, errors === 0])
})
