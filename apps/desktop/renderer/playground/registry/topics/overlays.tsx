import { ActivityCardsOverlay } from '@lumet/ui/overlays/ActivityCardsOverlay'
import { extractOverlayCards } from '@lumet/ui/overlays/activity-data'
import { CodePreviewOverlay } from '@lumet/ui/overlays/CodePreviewOverlay'
import { DocumentFormattedMarkdownOverlay } from '@lumet/ui/overlays/DocumentFormattedMarkdownOverlay'
import { GenericOverlay } from '@lumet/ui/overlays/GenericOverlay'
import { ImagePreviewOverlay } from '@lumet/ui/overlays/ImagePreviewOverlay'
import { JSONPreviewOverlay } from '@lumet/ui/overlays/JSONPreviewOverlay'
import { MultiDiffPreviewOverlay } from '@lumet/ui/overlays/MultiDiffPreviewOverlay'
import { PDFPreviewOverlay } from '@lumet/ui/overlays/PDFPreviewOverlay'
import type { FileChange } from '@lumet/ui/overlays/file-change'
import type { PreviewProps } from '@lumet/ui/overlays/PreviewFrame'
import { TerminalPreviewOverlay } from '@lumet/ui/overlays/TerminalPreviewOverlay'
import type { ComponentType } from 'react'
import symbol from '../../../../../../resources/brands/orvan-code/icon.png'
import { entry } from '../entry'

const PLAN = `# Rework the sign-in

Two steps, **in this order**:

1. Take out the old \`session.ts\`
2. Add the new one

| Step | Days |
| --- | --- |
| First | 2 |
`
const QUERY = `-- Revenue of each region
SELECT region, sum(amount) AS revenue
FROM sales.orders
WHERE ordered_at >= date_trunc('month', now())
GROUP BY 1 ORDER BY 2 DESC;
`
const CHANGES: FileChange[] = [
  {
    id: '1',
    filePath: '/queries/revenue.sql',
    toolType: 'Edit',
    original: QUERY,
    modified: QUERY.replace('month', 'quarter').replace(' DESC', ''),
  },
  { id: '2', filePath: '/queries/new.sql', toolType: 'Write', original: '', modified: 'SELECT 1;\n' },
  {
    id: '3',
    filePath: '/queries/revenue.sql',
    toolType: 'Edit',
    original: '-- Revenue of each region',
    modified: '-- Revenue of each region, best first',
  },
]
const TESTS = `> vitest run

\x1b[32m✓\x1b[0m src/auth/tokens.test.ts (5 tests) 12ms
\x1b[31m✗\x1b[0m src/auth/oauth.test.ts (3 tests) 9ms`

const DATA = {
  user: { id: 'usr_1', name: 'Ada', permissions: ['read', 'write'], metadata: { login_count: 342 } },
  answer: '{"rows": [[1, 2], [3, 4]]}',
  api_keys: [],
}

const query = (id: string, status: 'completed' | 'error', content: string) =>
  extractOverlayCards({
    id,
    type: 'tool',
    status,
    timestamp: 0,
    toolName: 'mcp__warehouse__query',
    toolInput: { sql: 'SELECT region, revenue FROM sales.orders', _intent: 'Compare the regions' },
    content,
    error: status === 'error' ? content : undefined,
  })
const ROWS = Array.from({ length: 5000 }, (_, i) => ({
  region: ['North America', 'Europe', 'Asia Pacific'][i % 3],
  revenue: 1_250_000 - i * 7,
}))

/** A page with one line of text. */
async function makePdf(): Promise<Uint8Array> {
  const stream = 'BT /F1 24 Tf 40 120 Td (Hello from a PDF) Tj ET'
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Kids[3 0 R]/Count 1>>',
    '<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 200]/Contents 4 0 R/Resources<</Font<</F1 5 0 R>>>>>>',
    `<</Length ${stream.length}>>stream\n${stream}\nendstream`,
    '<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>',
  ].map((body, index) => `${index + 1} 0 obj${body}endobj\n`)
  return new TextEncoder().encode(`%PDF-1.4\n${objects.join('')}trailer<</Root 1 0 R/Size 6>>\n%%EOF`)
}

/** Fills the box in place of the window. */
const overlay = <Props extends PreviewProps>(
  id: string,
  name: string,
  description: string,
  component: ComponentType<Props>,
  variants: Record<string, Omit<Props, keyof PreviewProps>>,
) => {
  const [first = {}] = Object.values(variants)
  // None takes over what only the first one has.
  const none = Object.fromEntries(Object.keys(first).map((name) => [name, undefined]))
  return entry<Props>({
    id,
    name,
    description,
    category: 'Fullscreen',
    component,
    layout: 'full',
    variants: Object.entries(variants).map(([name, props]) => ({
      name,
      props: { ...none, ...props } as Partial<Props>,
    })),
    mockData: () => ({ isOpen: true, embedded: true, onClose: () => {}, ...first }) as Partial<Props>,
  })
}

export const fullscreenOverlayComponents = [
  overlay(
    'code-preview-overlay',
    'CodePreviewOverlay',
    'A file that was read or written',
    CodePreviewOverlay,
    {
      Read: { filePath: '/home/ada/queries/revenue.sql', content: QUERY, startLine: 95, totalLines: 1200 },
      Written: { filePath: 'queries/revenue.sql', mode: 'write', content: QUERY },
      'Not readable': { filePath: './sessions.ts', content: '', error: 'Permission denied' },
    },
  ),
  overlay('multi-diff-overlay', 'MultiDiffPreviewOverlay', 'What changed in files', MultiDiffPreviewOverlay, {
    'Each change': { changes: CHANGES },
    'By file': { changes: CHANGES, consolidated: true },
    'One change': { changes: CHANGES.slice(0, 1) },
    'A new file in view': { changes: CHANGES, focusedChangeId: '2' },
  }),
  overlay(
    'terminal-preview-overlay',
    'TerminalPreviewOverlay',
    'A command and what it said',
    TerminalPreviewOverlay,
    {
      Failed: { command: 'npm test', output: TESTS, exitCode: 1, description: 'Running the test suite' },
      Done: { command: 'git log --oneline', output: 'a448629 Add orders\n', exitCode: 0 },
      'Text search': {
        toolType: 'grep',
        command: 'grep "sum(" queries/',
        output: 'queries/revenue.sql:2:SELECT region, sum(amount) AS revenue',
      },
      'File search': {
        toolType: 'glob',
        command: '**/*.sql',
        output: 'queries/new.sql\nqueries/revenue.sql',
      },
    },
  ),
  overlay('json-preview-overlay', 'JSONPreviewOverlay', 'Data to unfold', JSONPreviewOverlay, {
    Default: { data: DATA, title: 'User profile' },
  }),
  overlay(
    'document-overlay',
    'DocumentFormattedMarkdownOverlay',
    'Markdown to read',
    DocumentFormattedMarkdownOverlay,
    { Plan: { content: PLAN, variant: 'plan' }, Answer: { content: PLAN } },
  ),
  overlay('image-overlay', 'ImagePreviewOverlay', 'A picture to zoom into', ImagePreviewOverlay, {
    Default: { filePath: '/pictures/symbol.png', loadDataUrl: async () => symbol },
  }),
  overlay('pdf-overlay', 'PDFPreviewOverlay', 'The pages of a PDF', PDFPreviewOverlay, {
    Default: { filePath: '/papers/hello.pdf', loadPdfData: makePdf },
  }),
  overlay('generic-overlay', 'GenericOverlay', 'A text of which nothing is known', GenericOverlay, {
    JSON: { title: 'Health check', content: '{\n  "status": "ok"\n}' },
    Markdown: { title: 'Notes', content: PLAN },
  }),
  overlay(
    'activity-cards-overlay',
    'ActivityCardsOverlay',
    'A step, input and result',
    ActivityCardsOverlay,
    {
      'Many rows': { title: 'Query the warehouse', cards: query('1', 'completed', JSON.stringify(ROWS)) },
      Failed: {
        title: 'Query the warehouse',
        cards: query('2', 'error', 'relation "orders" does not exist'),
      },
    },
  ),
]
