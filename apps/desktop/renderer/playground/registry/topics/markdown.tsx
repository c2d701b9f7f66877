import { PlatformProvider } from '@lumet/ui/lib/platform-actions'
import { ImageCardStack } from '@lumet/ui/markdown/blocks/ImageCardStack'
import { CodeBlock } from '@lumet/ui/markdown/CodeBlock'
import { CollapsibleMarkdownProvider } from '@lumet/ui/markdown/collapsible-sections'
import { InlineCode } from '@lumet/ui/markdown/InlineCode'
import { Markdown } from '@lumet/ui/markdown/Markdown'
import { useState, type ReactNode } from 'react'
import { entry } from '../entry'

const block = (language: string, spec: unknown) =>
  `\`\`\`${language}\n${typeof spec === 'string' ? spec : JSON.stringify(spec)}\n\`\`\``

const REGIONS = ['North America', 'Europe', 'Asia Pacific', 'Latin America', 'Middle East']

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
const SOLD = [1250, 980, 860, 640, 520, 410, 330, 280]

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

1. Check the two days without a region
2. Compare with the plan:
   - by quarter
   - by salesperson

- [x] Revenue per region
- [ ] Forecast

> The numbers of the last three days
> may still change.

---

Shall I go on with the forecast?`

const TEXTS: Record<string, string> = {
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
  'Data table': block('datatable', {
    title: 'Sales by region',
    columns: [
      { key: 'region', label: 'Region', type: 'text' },
      { key: 'revenue', label: 'Revenue', type: 'currency', currency: 'USD' },
      { key: 'growth', label: 'Growth', type: 'percent' },
      { key: 'checked', label: 'Checked', type: 'boolean' },
      { key: 'status', label: 'Status', type: 'badge' },
    ],
    rows: REGIONS.map((region, i) => ({
      region,
      revenue: 1250000 - i * 210000.5,
      growth: 0.124 - i * 0.04,
      checked: i % 2 === 0,
      status: i === 3 ? 'Revoked' : 'Active',
    })),
  }),
  Spreadsheet: block('spreadsheet', {
    filename: 'Q1_Revenue.xlsx',
    sheetName: 'Summary',
    columns: [
      { key: 'item', label: 'Item', type: 'text' },
      { key: 'qty', label: 'Quantity', type: 'number' },
    ],
    rows: Array.from({ length: 3000 }, (_, i) => ({ item: `Widget ${i + 1}`, qty: (i * 37) % 101 })),
  }),
  Diagram: block(
    'mermaid',
    'flowchart LR\n  Input --> Validate{Validate}\n  Validate -->|Valid| Persist\n  Validate -->|Invalid| Error[Show error]',
  ),
  Formulas: `The sum is $$\\sum_{i=1}^n x_i$$ or \\(\\frac{a}{b}\\) with $a > 0$, and that costs $5 to $10.\n\n${block('latex', '\\sigma = \\sqrt{\\frac{1}{N}\\sum_{i=1}^N (x_i - \\mu)^2}')}`,
  'Diff and JSON': `${block(
    'diff',
    '--- a/orders.sql\n+++ b/orders.sql\n@@ -1,3 +1,3 @@\n select region,\n-  sum(price)\n+  sum(amount)\n from orders',
  )}\n\n${block('json', { status: 'ok', rows: [1, 2, 3] })}`,
  Pictures: block('image-preview', {
    title: 'Two pictures',
    items: [
      { src: 'lake.svg', label: 'Lake' },
      { src: 'forest.svg', label: 'Forest' },
      { src: 'gone.png', label: 'Missing' },
    ],
  }),
  'Web page': block('html-preview', { title: 'Invoice', src: 'invoice.html' }),
  'Broken block': block('datatable', '{ invalid json here'),
}

const picture = (color: string, width = 400, height = 300) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><rect width="${width}" height="${height}" fill="${color}"/></svg>`)}`

const PICTURES = [
  { src: picture('steelblue'), label: 'Lake', ratio: 4 / 3 },
  { src: picture('seagreen', 300, 400), label: 'Forest', ratio: 3 / 4 },
  { src: picture('peru', 800, 300), label: 'Desert', ratio: 8 / 3 },
]

const files = {
  onReadFile: async () => '<h1 style="font-family: sans-serif; color: teal">Invoice 42</h1>',
  onReadFileDataUrl: async (path: string) => {
    if (!path.endsWith('.svg')) throw new Error(`No such file: ${path}`)
    return picture(path.includes('lake') ? 'steelblue' : 'seagreen')
  },
}

const WithFiles = ({ children }: { children: ReactNode }) => (
  <PlatformProvider actions={files}>
    <CollapsibleMarkdownProvider>
      <div className="w-full p-6">{children}</div>
    </CollapsibleMarkdownProvider>
  </PlatformProvider>
)

function ImageCardStackDemo({ maxRotate }: { maxRotate: number }) {
  const [index, setIndex] = useState(0)
  return (
    <ImageCardStack items={PICTURES} currentIndex={index} onIndexChange={setIndex} maxRotate={maxRotate} />
  )
}

export const markdownComponents = [
  entry({
    id: 'markdown',
    name: 'Markdown',
    category: 'Markdown',
    description: 'An answer, with all that can be drawn in it',
    component: Markdown,
    layout: 'top',
    wrapper: WithFiles,
    props: [
      { name: 'children', control: { type: 'textarea', rows: 12 }, defaultValue: REPORT },
      {
        name: 'mode',
        control: {
          type: 'select',
          options: ['full', 'minimal', 'terminal'].map((value) => ({ label: value, value })),
        },
        defaultValue: 'full',
      },
      {
        name: 'collapsible',
        description: 'Headings close what stands below them',
        control: { type: 'boolean' },
        defaultValue: false,
      },
    ],
    variants: [
      ...Object.entries(TEXTS).map(([name, children]) => ({ name, props: { children } })),
      { name: 'Headings to close', props: { collapsible: true } },
      { name: 'As in a terminal', props: { mode: 'terminal' } },
    ],
  }),
  entry({
    id: 'image-card-stack',
    name: 'ImageCardStack',
    category: 'Markdown',
    description: 'Pictures on a pile, to push aside',
    component: ImageCardStackDemo,
    wrapper: WithFiles,
    props: [{ name: 'maxRotate', control: { type: 'number', min: 0, max: 16 }, defaultValue: 5 }],
  }),
  entry({
    id: 'code-block',
    name: 'CodeBlock',
    category: 'Markdown',
    description: 'Code in its colours, to copy',
    component: CodeBlock,
    wrapper: WithFiles,
    props: [
      {
        name: 'code',
        control: { type: 'textarea', rows: 8 },
        defaultValue: 'export const add = (a: number, b: number) => a + b // plain',
      },
      { name: 'language', control: { type: 'string' }, defaultValue: 'typescript' },
    ],
    variants: [
      { name: 'SQL', props: { language: 'sql', code: "select *\nfrom orders\nwhere region = 'north'" } },
      { name: 'Unknown language', props: { language: 'nothing', code: 'Plain <b>text</b>' } },
    ],
  }),
  entry({
    id: 'inline-code',
    name: 'InlineCode',
    category: 'Markdown',
    description: 'Code within a sentence',
    component: InlineCode,
    props: [{ name: 'children', control: { type: 'string' }, defaultValue: 'orders.region' }],
  }),
]
