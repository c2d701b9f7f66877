/*
 * Checks that figures keep their written form when JSON is parsed, written again or set in lines;
 * one sample text serves the round trip and the indenting.
 */
import { expect, test } from 'vitest'
import { ExactNumber, indentJson, parseExactJson, writeExactJson } from './exact-json'

const TEXT =
  '{"id":1234567890123456789,"price":10.00,"small":[1.5,-0.10,1e3],"2":"3.00 \\"4.0\\", 5","none":{ },"1":[]}'

test('numbers stay as they were written', () => {
  const value = parseExactJson(TEXT) as Record<string, unknown>
  expect(value).toMatchObject({
    id: new ExactNumber('1234567890123456789'),
    price: new ExactNumber('10.00'),
    small: [1.5, new ExactNumber('-0.10'), new ExactNumber('1e3')],
    '2': '3.00 "4.0", 5',
  })
  // Values are compared, not texts: once parsed, the names "1" and "2" stand before the others, so
  // the written text has another order.
  expect(parseExactJson(writeExactJson(value, 2))).toEqual(value)
  expect(writeExactJson(value)).toContain('"price":10.00')
  // "1.00-2" is taken as one token that is no valid number, so it stays unquoted and `JSON.parse`
  // raises.
  for (const broken of ['[1.00-2]', '[01]', '[1.]', '["a']) expect(() => parseExactJson(broken)).toThrow()
})

test('what Python writes for missing values is read, too', () => {
  expect(parseExactJson('[NaN, -Infinity, "NaN", 1.50]')).toEqual([
    'NaN',
    '-Infinity',
    'NaN',
    new ExactNumber('1.50'),
  ])
})

test('a text is set in lines, and holds what it held', () => {
  const indented = indentJson(TEXT)
  expect(indented.replace(/\n *|(?<=":) /g, '')).toBe(TEXT.replace('{ }', '{}'))
  expect(indentJson('{"a":[1,{"b":""}]}')).toBe(JSON.stringify({ a: [1, { b: '' }] }, null, 2))
  expect(() => indentJson('[1,')).toThrow()
})
