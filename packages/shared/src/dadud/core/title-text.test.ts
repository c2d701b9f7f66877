/*
 * Pins down the shortening of titles, the cleaning of model replies and the choice of messages for
 * a title, largely through tables of input and expected result.
 */
import { expect, test } from 'vitest'
import { buildTitlePrompt, selectSpreadMessages, truncateTitle, validateTitle } from './title-text'

// With limit 18 one place goes to the ellipsis, and the 17 characters left end inside "by", so the
// cut moves back to the space at 15. In the emoji row a cut at 4 would split a surrogate pair, so
// the half is dropped.
test.each([
  ['x'.repeat(60), 60, 'x'.repeat(60)],
  ['x'.repeat(61), 60, `${'x'.repeat(59)}…`],
  ['Monthly revenue by region', 18, 'Monthly revenue…'],
  ['Monthly revenue by region', 16, 'Monthly revenue…'],
  ['abc😀def', 5, 'abc…'],
  ['abc', 1, '…'],
  ['abc', 0, ''],
])('%s in %i characters is %s', (title, limit, short) => {
  expect(truncateTitle(title, limit)).toBe(short)
})

test.each([
  ['"Dark Mode"', 'Dark Mode'],
  ["'Dark Mode'", 'Dark Mode'],
  ['**Dark Mode**', 'Dark Mode'],
  ['## Dark\n\nMode', 'Dark Mode'],
  ['Topic: Title: Dark Mode', 'Dark Mode'],
  ["Here's a short title: Dark Mode", 'Dark Mode'],
  ['Postgres: slow joins', 'Postgres: slow joins'],
  ['标题：“季度销售分析”', '季度销售分析'],
  ['好的，以下是对话标题：退货原因', '退货原因'],
  ['**标题：**退货原因', '退货原因'],
  ['好的！根据对话内容，为您生成的标题如下：\n\n退货原因。', '退货原因'],
  ['网页标题：检查重复', '网页标题：检查重复'],
  ['《一月》与《二月》', '《一月》与《二月》'],
  ['话题标签：怎么用', '话题标签：怎么用'],
  ['one two three four five six seven eight nine ten eleven', undefined],
  ['  ', undefined],
  ['"', '"'],
  [undefined, undefined],
])('the reply %j is the title %j', (reply, title) => {
  expect(validateTitle(reply)).toBe(title)
})

test('a title is made from messages that say something, spread over the session', () => {
  const long = ['load the sales table', 'join it with regions', 'chart the result', 'now by month please']
  // The trailing "ok" and "thanks" fall away, four messages stay, and floor(2 * 4 / 3) = 2 picks
  // the middle one.
  expect(selectSpreadMessages([...long, 'ok', 'thanks'])).toEqual([long[0], long[2], long[3]])
  expect(selectSpreadMessages(['ok', 'do it'])).toEqual(['ok', 'do it'])
  expect(selectSpreadMessages(['按月份统计销售额', '好的'])).toEqual(['按月份统计销售额'])
  expect(buildTitlePrompt('Hi', { language: 'Deutsch' })).toMatch(/Deutsch[^]*\n\nUser: Hi\n\nTopic:$/)
})
