/*
 * Renders one long Markdown text made of fenced blocks, one after another, to show the rich forms
 * that a language name can give them: charts, tables, diagrams, formulas, diffs and previews. The
 * text is put together when the module loads. Blocks that refer to files get their content through
 * the platform actions, which answer with made-up files, and some input is broken on purpose so
 * that the failures can be seen too.
 */
import { TooltipProvider } from '@lumet/ui/controls/Tooltip'
import { PlatformProvider } from '@lumet/ui/lib/platform-actions'
import { Markdown } from '@lumet/ui/markdown/Markdown'

/**
 * A string goes into the fence as it is, which diagrams, formulas and broken JSON need; anything
 * else becomes JSON on one line. So `{ status: 'ok' }` with the language json gives a fence around
 * `{"status":"ok"}`.
 */
const block = (language: string, spec: unknown) =>
  `\`\`\`${language}\n${typeof spec === 'string' ? spec : JSON.stringify(spec)}\n\`\`\``

/**
 * The numbers of both chart series match these names by position, so a sixth region needs a sixth
 * value in each. The rows of the data table are derived and grow by themselves.
 */
const REGIONS = ['North America', 'Europe', 'Asia Pacific', 'Latin America', 'Middle East']

/**
 * The derived rows reach the edge cases: revenue falls from 1250000 through 1039999.5, which has a
 * fraction, and growth from 0.124 to about -0.036, so the last region shrinks. The spreadsheet has
 * 3000 rows to test its length. The closing block is not valid JSON. Joining with a blank line
 * keeps the blocks and the paragraph with the formula apart.
 */
const TEXT = [
  block('chart', {
    title: { text: 'Revenue by region' },
    legend: {},
    xAxis: { type: 'category', data: REGIONS },
    yAxis: {},
    series: [
      { name: 'This year', type: 'bar', data: [1250, 980, 1580, 420, 310] },
      { name: 'Last year', type: 'line', data: [1100, 900, 1300, 440, 270] },
    ],
  }),
  block('datatable', {
    title: 'Sales by region',
    columns: [
      { key: 'region', label: 'Region', type: 'text' },
      { key: 'revenue', label: 'Revenue', type: 'currency' },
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
  block('spreadsheet', {
    filename: 'Q1_Revenue.xlsx',
    sheetName: 'Summary',
    columns: [
      { key: 'item', label: 'Item', type: 'text' },
      { key: 'qty', label: 'Quantity', type: 'number' },
    ],
    rows: Array.from({ length: 3000 }, (_, i) => ({ item: `Widget ${i + 1}`, qty: (i * 37) % 101 })),
  }),
  block(
    'mermaid',
    'flowchart LR\n  Input --> Validate{Validate}\n  Validate -->|Valid| Persist\n  Validate -->|Invalid| Error[Show error]\n  Persist --> Notify',
  ),
  'The sum is $$\\sum_{i=1}^n x_i$$, and that costs $5 to $10.',
  block('latex', '\\sigma = \\sqrt{\\frac{1}{N}\\sum_{i=1}^N (x_i - \\mu)^2}'),
  block(
    'diff',
    '--- a/orders.sql\n+++ b/orders.sql\n@@ -1,3 +1,3 @@\n select region,\n-  sum(price)\n+  sum(amount)\n from orders',
  ),
  block('json', { status: 'ok', rows: [1, 2, 3] }),
  block('image-preview', {
    title: 'Two pictures',
    items: [
      { src: 'a.svg', label: 'Lake' },
      { src: 'b.svg', label: 'Forest' },
      { src: 'gone.png', label: 'Missing' },
    ],
  }),
  block('html-preview', { title: 'Invoice', src: 'invoice.html' }),
  block('datatable', '{ invalid json here'),
].join('\n\n')

/**
 * Lives outside the component, so the provider sees the same actions on each render.
 */
const actions = {
  // Returns the same page whatever path is asked for.
  onReadFile: () => Promise.resolve('<h1 style="font-family: sans-serif; color: teal">Invoice 42</h1>'),
  // Paths ending in `.svg` get a drawn rectangle, blue for `a.svg` and green for others, and the
  // rest are rejected, which is how `gone.png` comes to be missing. The markup is percent-encoded
  // because characters such as `<` and quotes do not belong in a URL unescaped.
  onReadFileDataUrl: (path: string) =>
    path.endsWith('.svg')
      ? Promise.resolve(
          `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="400" height="300"><rect width="400" height="300" fill="${path.includes('a.svg') ? 'steelblue' : 'seagreen'}"/></svg>`)}`,
        )
      : Promise.reject(new Error(`No such file: ${path}`)),
}

export default function RichBlocks() {
  return (
    <TooltipProvider>
      <PlatformProvider actions={actions}>
        <main className="mx-auto max-w-[760px] p-8">
          <Markdown mode="full">{TEXT}</Markdown>
        </main>
      </PlatformProvider>
    </TooltipProvider>
  )
}
