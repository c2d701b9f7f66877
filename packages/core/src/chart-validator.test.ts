/*
 * Checks what is left of a chart option after validation, which texts are refused and with what
 * message, and how chart blocks are found in Markdown. Most cases pass an object through optionOf,
 * which writes it as JSON for the validator, and compare the whole remainder, so a key that
 * wrongly survives fails just like one that wrongly goes.
 */
import { expect, test } from 'vitest'
import { extractChartCodeBlocks, MAX_CHART_CODE_LENGTH, validateChartCode } from './chart-validator'

const NOTHING_LEFT = 'Chart has no series or dataset after sanitization.'
const optionOf = (option: unknown) => {
  const check = validateChartCode(JSON.stringify(option))
  return check.ok ? check.option : check.error
}

// An unsafe property disappears, but an unsafe array item turns into null so that later points
// keep their index: [1, 'data:x', null] becomes [1, null, null].
test('what could load, link or inject is taken out of a chart, the rest stays', () => {
  expect(
    optionOf({
      toolbox: {},
      title: { text: 'Sales', link: 'https://x', subtext: '<IMG src=x>' },
      tooltip: { formatter: '<b>', axisPointer: { formatter: 'x' }, trigger: 'axis' },
      xAxis: { axisLabel: { formatter: '{value} < a' } },
      series: [{ type: 'bar', name: '<img/>', symbol: ' Image://x', data: [1, 'data:x', null], graphic: {} }],
    }),
  ).toEqual({
    title: { text: 'Sales' },
    tooltip: { axisPointer: {}, trigger: 'axis' },
    xAxis: { axisLabel: { formatter: '{value} < a' } },
    series: [{ type: 'bar', data: [1, null, null] }],
  })
})

test.each(['function (v) { return v + "%" }', 'value => value / 1000', '(p) => `$${p.value}`'])(
  'a chart writes its numbers, and not %s',
  (formatter) => {
    const series = [{ type: 'bar', label: { show: true } }]
    expect(optionOf({ series: [{ type: 'bar', label: { show: true, formatter } }] })).toEqual({ series })
  },
)

test('the pages of a site keep their names', () => {
  const of = (scheme: string) => ({
    xAxis: { data: [`${scheme}shop.example/a`] },
    series: [{ type: 'pie', data: [{ name: `${scheme}shop.example/b`, value: 1 }] }],
    dataset: { source: [[`${scheme}shop.example/c`, 1]] },
  })
  expect(optionOf(of('https://'))).toEqual(of(''))
})

// The key target is dropped unless it lies directly under links or edges, so the series loses its
// own and the flow keeps its end.
test('flows keep both of their ends', () => {
  const series = [{ type: 'sankey', links: [{ source: 'Ads', target: 'Orders', value: 5 }] }]
  expect(optionOf({ series: [{ ...series[0], target: 'blank' }] })).toEqual({ series })
})

// 'constructor' and 3 each become {} to hold their column, '' is dropped, and 7 goes because it is
// no row.
test('a dataset keeps its columns and cells', () => {
  const source = [['a', 1], { x: 'javascript:x', y: '<img>', z: [1] }, 7]
  expect(
    optionOf({
      dataset: [{ dimensions: ['constructor', { name: 'n', type: 'x' }, '', 3], source, id: 1 }, 5],
    }),
  ).toEqual({
    dataset: [{ dimensions: [{}, { name: 'n' }, {}], source: [['a', 1], { x: '', y: '<img>', z: '' }] }],
  })
  // This has to be JSON text: in an object literal __proto__ would set the prototype, and
  // JSON.stringify would leave it out.
  const check = validateChartCode('{"series":{"__proto__":{"a":1}}}')
  expect(check).toEqual({ ok: true, option: { series: {} } })
})

test.each([
  [' \n', 'Empty chart code'],
  ['null', NOTHING_LEFT],
  ['{}', NOTHING_LEFT],
  ['{"series":["x"]}', NOTHING_LEFT],
  ['{"dataset":[1]}', NOTHING_LEFT],
  ['{"series":'.padEnd(MAX_CHART_CODE_LENGTH + 1), 'Chart code exceeds 500000 characters'],
])('a chart that can not be drawn (%#)', (code, error) => {
  expect(validateChartCode(code)).toEqual({ ok: false, error })
})

test('broken code and endless nesting are errors, not crashes', () => {
  // The nested text has about 400,000 characters, which is below the length limit, so it gets as
  // far as parsing.
  for (const code of ["{'series': []}", `{"series":${'['.repeat(200_000)}${']'.repeat(200_000)}}`]) {
    expect(validateChartCode(code).ok).toBe(false)
  }
})

test('the chart blocks of a message', () => {
  const markdown = 'a\n```chart\n{"a":1}\n```\n```json\n{}\n```\n```chart title\n{\n}\n\n```'
  expect(extractChartCodeBlocks(markdown)).toEqual(['{"a":1}', '{\n}\n'])
})
