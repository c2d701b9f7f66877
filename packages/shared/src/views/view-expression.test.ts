/*
 * Checks the language by its results, and keeps apart what is refused while the text is read from
 * what raises only once fields are given. The patterns are tried on the quickness check directly,
 * without searching any text.
 */
import { expect, test } from 'vitest'
import { isQuickPattern } from './quick-pattern'
import { compileViewExpression } from './view-expression'

const fields = { name: 'Fix "it"', count: 3, isNew: true, isOld: false, labels: ['bug', 'ui'] }

test.each([
  ['isNew == true and count >= 3', true],
  // "and" binds closer than "or", "not" closer than both.
  ['isNew or isOld and isOld', true],
  ['not isOld and not (isNew and isOld)', true],
  ['"bug" in labels and "x" not in labels', true],
  ['count in (1, 3) and count not in (-3, 4.5)', true],
  ['name == "Fix \\"it\\""', true],
  ['name ~= "^F.x"', true],
  ['count != 3 or count<2', false],
])('%s', (expression, result) => {
  expect(compileViewExpression(expression)(fields)).toBe(result)
})

// Each of these must fail before any fields are known: a missing value, tokens left over, an open
// bracket, an unknown sign, a slow pattern, a pattern that is no quoted text, a minus before a
// text.
test.each([
  '',
  'isNew ==',
  'isNew isOld',
  '(isNew',
  'isNew; alert()',
  'name ~= "(a+)+$"',
  'name ~= name',
  '- "x"',
])('refuses %j', (expression) => expect(() => compileViewExpression(expression)).toThrow())

// The limit is 12 * 200 ** 3, or 96 million ways. The second pattern has 3 ** 3 * 200 = 5400; five
// times "a*" gives 200 ** 5 and is refused.
test.each([
  ['^(feat|fix)(\\(\\w+\\))?: .*$', true],
  ['^(\\d{1,3}\\.){3}\\d+', true],
  ['[(+*]+x', true],
  ['^(([a-z:]+)-?)+$', false],
  ['(a|a)*b', false],
  ['(?:a?)+b', false],
  ['(a+){9}b', false],
  ['a*a*a*a*a*b', false],
  ['(a?){40}b', false],
  ['(a{0,10}){10}b', false],
  ['(a|a){10}(a|a){10}(a|a){10}b', false],
  [`${'a?'.repeat(30)}${'a'.repeat(30)}`, false],
])('the pattern %s is quick: %s', (pattern, expected) => {
  expect(isQuickPattern(pattern)).toBe(expected)
})

// All three compile. The first is a name that every plain object inherits, which must not pass for
// a field.
test.each(['constructor', 'name > 3', 'name and isNew'])('raises on the way through %j', (expression) => {
  expect(() => compileViewExpression(expression)(fields)).toThrow()
})
