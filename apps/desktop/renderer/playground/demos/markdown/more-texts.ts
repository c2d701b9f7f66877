/**
 * Builds markdown samples, most of them around fenced blocks that name a language such as chart,
 * spreadsheet or diff. The helper puts a string into the fence as it is, which latex and diff
 * need, and turns anything else into JSON on one line. The rows of the long spreadsheet are
 * calculated, so they are the same on each load: the fourth has i = 3 and a quantity of 111 % 101
 * = 10.
 */
const block = (language: string, spec: unknown) =>
  `\`\`\`${language}\n${typeof spec === 'string' ? spec : JSON.stringify(spec)}\n\`\`\``

/**
 * Matched by position with the five numbers of both chart series: Latin America has 420 this year
 * and 440 last year.
 */
const REGIONS = ['North America', 'Europe', 'Asia Pacific', 'Latin America', 'Middle East']

/**
 * Long names without spaces, so a label offers no gap between words to break at. They serve as
 * categories on either axis and as names of pie slices.
 */
const PRODUCTS = [
  '无线降噪蓝牙耳机（星空灰）',
  '多功能智能电饭煲4升家用款',
  '儿童防蓝光护眼学习台灯',
  '户外便携式折叠露营桌椅套装',
  '超长待机智能运动手表',
  '全自动滚筒洗衣机10公斤',
  '有机东北大米礼盒装',
  '轻薄商务双肩电脑包',
]
/**
 * One number for each product, in the same order: the third product sold 860. Both lists must keep
 * the same length, or a slice of the pie ends up without a value.
 */
const SOLD = [1250, 980, 860, 640, 520, 410, 330, 280]

/**
 * Puts many kinds of markdown into one answer: a file link with a line number, a table with a line
 * break and inline code in its cells, SQL with a comment, a task list and a quote over two lines.
 * Backticks are escaped because the text is itself a template literal.
 */
const REPORT = `# Revenue in March

The three regions together made **1.9 million**, *a little more* than in February. See [the query](sql/revenue.sql:12) and [the notes](https://example.test/notes).

## By region

| Region | Revenue | Change | Comment |
|---|---:|---:|---|
| North | 1,250,000 | +12.4 % | Mostly renewals<br>and two new customers |
| Asia Pacific | 480,000 | −3.2 % | \`orders.region\` was empty for two days |

\`\`\`sql
select region, sum(amount) as revenue
from orders
where ordered_at >= date '2025-03-01' -- only March
group by region
order by revenue desc
\`\`\`

- [x] Revenue per region
- [ ] Forecast

> The numbers of the last three days
> may still change.`

/** What answers hold beside plain text. */
export const MORE_TEXTS: Record<string, string> = {
  Report: REPORT,
  Chart: block('chart', {
    title: { text: 'Revenue by region' },
    legend: {},
    xAxis: { type: 'category', data: REGIONS },
    yAxis: {},
    series: [
      { name: 'This year', type: 'bar', data: [1250, 980, 1580, 420, 310] },
      { name: 'Last year', type: 'line', data: [1100, 900, 1300, 440, 270] },
    ],
  }),
  'Charts with long names': [
    { xAxis: { type: 'category', data: PRODUCTS }, yAxis: {}, series: [{ type: 'bar', data: SOLD }] },
    { xAxis: {}, yAxis: { type: 'category', data: PRODUCTS }, series: [{ type: 'bar', data: SOLD }] },
    { series: [{ type: 'pie', radius: '60%', data: PRODUCTS.map((name, i) => ({ name, value: SOLD[i] })) }] },
  ]
    .map((chart) => block('chart', chart))
    .join('\n\n'),
  'Long spreadsheet': block('spreadsheet', {
    columns: [
      { key: 'item', label: 'Item', type: 'text' },
      { key: 'qty', label: 'Quantity', type: 'number' },
    ],
    rows: Array.from({ length: 3000 }, (_, i) => ({ item: `Widget ${i + 1}`, qty: (i * 37) % 101 })),
  }),
  Formulas: `The sum is $$\\sum_{i=1}^n x_i$$ or \\(\\frac{a}{b}\\) with $a > 0$, and that costs $5 to $10.\n\n${block('latex', '\\sigma = \\sqrt{\\frac{1}{N}\\sum_{i=1}^N (x_i - \\mu)^2}')}`,
  'Diff and JSON': `${block(
    'diff',
    '--- a/orders.sql\n+++ b/orders.sql\n@@ -1,3 +1,3 @@\n select region,\n-  sum(price)\n+  sum(amount)\n from orders',
  )}\n\n${block('json', { status: 'ok', rows: [1, 2, 3] })}`,
  'Web page': block('html-preview', { title: 'Invoice', src: 'invoice.html' }),
}
