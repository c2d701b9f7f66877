import { FileViewer } from '@/playground/parts/file-preview/FileViewer'
import { TableOfContents } from '@/playground/parts/file-preview/TableOfContents'
import { log } from '../../mock-log'
import { entry } from '../entry'

const REPORT = `# Revenue of March

## What was **counted**

\`\`\`sh
# no heading
\`\`\`

### Returned [orders](https://example.com)

## What comes next
`

export const documentComponents = [
  entry({
    id: 'table-of-contents',
    name: 'TableOfContents',
    category: 'Markdown',
    description: 'The headings of a document beside its editor',
    component: TableOfContents,
    props: [
      { name: 'content', control: { type: 'textarea', rows: 12 }, defaultValue: REPORT },
      { name: 'cursorLine', control: { type: 'number', min: 1 }, defaultValue: 4 },
    ],
    mockData: () => ({
      className: 'w-60',
      onHeadingClick: (line: number) => log('onHeadingClick', line),
    }),
  }),
  entry({
    id: 'file-viewer',
    name: 'FileViewer',
    category: 'Fullscreen',
    description: 'The plain text of one file',
    component: FileViewer,
    layout: 'full',
    variants: [{ name: 'Nothing chosen', props: { path: null } }],
    mockData: () => ({ path: '/home/me/reports/revenue.md' }),
  }),
]
