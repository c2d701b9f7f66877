import { expect, test } from 'vitest'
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

test.each(['constructor', 'name > 3', 'name and isNew'])('raises on the way through %j', (expression) => {
  expect(() => compileViewExpression(expression)(fields)).toThrow()
})
