/*
 * Builds the playground entries for the markdown renderer and for the blocks it can hold: code,
 * inline code, data tables, spreadsheets and images. Long sample texts come in as raw file
 * contents and the JSON specs come from the demo modules, so the entries mostly pair a component
 * with its default text and its variants. Components that need surrounding context name a wrapper,
 * and the two full markdown previews take click handlers as mock data. For the JSON blocks, a
 * small helper turns a table of named specs into variants and adds one with broken JSON to show
 * the fallback.
 */
import { MarkdownDatatableBlock } from '@lumet/ui/markdown/blocks/MarkdownDatatableBlock'
import { MarkdownImageBlock } from '@lumet/ui/markdown/blocks/MarkdownImageBlock'
import { MarkdownSpreadsheetBlock } from '@lumet/ui/markdown/blocks/MarkdownSpreadsheetBlock'
import { CodeBlock } from '@lumet/ui/markdown/CodeBlock'
import { CollapsibleMarkdownProvider } from '@lumet/ui/markdown/collapsible-sections'
import { InlineCode } from '@lumet/ui/markdown/InlineCode'
import { Markdown } from '@lumet/ui/markdown/Markdown'
import type { ReactNode } from 'react'
import {
  CARD_STACKS,
  DATATABLES,
  IMAGE_PREVIEWS,
  INVALID_JSON,
  SPREADSHEETS,
} from '../../demos/markdown/block-specs'
import { ImageCardStackPlayground } from '../../demos/markdown/ImageCardStackPlayground'
import { MarkdownImageBlockWrapper } from '../../demos/markdown/mock-images'
import { MORE_TEXTS } from '../../demos/markdown/more-texts'
import apiResponse from '../../demos/texts/api-response.md?raw'
import blockParity from '../../demos/texts/block-parity.md?raw'
import manifest from '../../demos/texts/manifest.txt?raw'
import todosCode from '../../demos/texts/use-todos.ts.txt?raw'
import usersCode from '../../demos/texts/users.py?raw'
import welcome from '../../demos/texts/welcome.md?raw'
import { entry } from '../entry'
import { choice, flag, longText, number, text } from '../prop-controls'

/**
 * Shared by the mode control of three entries, the two markdown previews and the code block, so a
 * mode added here appears in each of them. The const assertion keeps the values as literal types;
 * without it they would widen to string.
 */
const MODES = { Terminal: 'terminal', Minimal: 'minimal', Full: 'full' } as const

/**
 * Handed over uncalled as mockData by both markdown previews; each call makes a fresh pair of
 * handlers. They write the clicked URL or path to the console and open nothing themselves, so a
 * click on a sample link can be checked there. The property names have to match the callback props
 * of the markdown component.
 */
const clickLoggers = () => ({
  onUrlClick: (url: string) => console.log('[Playground] URL clicked:', url),
  onFileClick: (path: string) => console.log('[Playground] File clicked:', path),
})

/**
 * Puts the provider for collapsible sections inside the image wrapper, so that the preview is
 * rendered within both. The entry with the collapsible control uses this one. The parity entry has
 * no such control and takes the image wrapper alone.
 */
const CollapsibleWrapper = ({ children }: { children: ReactNode }) => (
  <MarkdownImageBlockWrapper>
    <CollapsibleMarkdownProvider>{children}</CollapsibleMarkdownProvider>
  </MarkdownImageBlockWrapper>
)

/** A block's own text, of which the default is the first. */
const specs = ({ default: _, ...more }: Record<string, string>) =>
  Object.entries({ ...more, 'Invalid JSON (Fallback)': INVALID_JSON }).map(([name, code]) => ({
    name,
    props: { code },
  }))

/**
 * The table, spreadsheet and image-block entries use their default spec as the control's starting
 * text, and specs() drops that key so it isn't offered again as a variant: keys default, A and B
 * give A, B and then the invalid JSON. The card stack differs: its variants are whole prop objects
 * and include Mixed Ratios, whose items also fill the control. That key has to stay in
 * CARD_STACKS, since .items is read while the module loads and would throw without it. Two code
 * variants, SQL and the unknown language, pass languages the control doesn't list.
 */
export const markdownComponents = [
  entry({
    id: 'markdown',
    name: 'Markdown',
    category: 'Markdown',
    description: 'Customizable markdown renderer with three render modes: terminal, minimal, full',
    component: Markdown,
    layout: 'top',
    wrapper: CollapsibleWrapper,
    props: [
      longText('children', 'Markdown content to render', welcome, 10),
      choice('mode', 'Render mode controlling formatting level', 'minimal', MODES),
      flag('collapsible', 'Enable collapsible headings'),
    ],
    variants: [
      { name: 'Terminal', props: { mode: 'terminal' } },
      { name: 'Minimal', props: { mode: 'minimal' } },
      { name: 'Full', props: { mode: 'full' } },
      { name: 'Code Heavy', props: { children: apiResponse, mode: 'minimal' } },
      { name: 'Collapsible', props: { mode: 'full', collapsible: true } },
      ...Object.entries(MORE_TEXTS).map(([name, children]) => ({
        name,
        props: { children, mode: 'full' as const },
      })),
    ],
    mockData: clickLoggers,
  }),
  entry({
    id: 'code-block',
    name: 'CodeBlock',
    category: 'Markdown',
    description: 'Code in the colours of its language, with a button that copies it',
    component: CodeBlock,
    props: [
      longText('code', 'Code to display', todosCode, 8),
      choice('language', 'Programming language for syntax highlighting', 'typescript', {
        TypeScript: 'typescript',
        JavaScript: 'javascript',
        Python: 'python',
        JSON: 'json',
        Bash: 'bash',
        'Plain Text': 'text',
      }),
      choice('mode', 'Render mode', 'full', MODES),
    ],
    variants: [
      { name: 'TypeScript Full', props: { code: todosCode, language: 'typescript', mode: 'full' } },
      { name: 'TypeScript Minimal', props: { code: todosCode, language: 'typescript', mode: 'minimal' } },
      { name: 'Python', props: { code: usersCode, language: 'python', mode: 'full' } },
      { name: 'JSON', props: { code: manifest, language: 'json', mode: 'full' } },
      { name: 'SQL', props: { code: "select *\nfrom orders\nwhere region = 'north'", language: 'sql' } },
      { name: 'Unknown language', props: { code: 'Plain <b>text</b>', language: 'nothing' } },
    ],
  }),
  entry({
    id: 'inline-code',
    name: 'InlineCode',
    category: 'Markdown',
    description: 'Styled inline code span with subtle background and border',
    component: InlineCode,
    props: [text('children', 'Code text', 'const x = 42')],
    variants: [
      { name: 'Variable', props: { children: 'userName' } },
      { name: 'Function', props: { children: 'handleClick()' } },
      { name: 'Type', props: { children: 'React.FC<ButtonProps>' } },
      { name: 'Path', props: { children: 'src/components/Button.tsx' } },
    ],
  }),
  entry({
    id: 'datatable-block',
    name: 'MarkdownDatatableBlock',
    category: 'Markdown',
    description: 'Interactive data table with sorting for ```datatable code blocks',
    component: MarkdownDatatableBlock,
    props: [longText('code', 'JSON string with columns and rows', DATATABLES.default, 12)],
    variants: specs(DATATABLES),
  }),
  entry({
    id: 'spreadsheet-block',
    name: 'MarkdownSpreadsheetBlock',
    category: 'Markdown',
    description: 'Excel-style grid with column letters and row numbers for ```spreadsheet code blocks',
    component: MarkdownSpreadsheetBlock,
    props: [longText('code', 'JSON string with columns and rows', SPREADSHEETS.default, 12)],
    variants: specs(SPREADSHEETS),
  }),
  entry({
    id: 'image-card-stack',
    name: 'ImageCardStack',
    category: 'Markdown',
    description: 'Swipeable card stack used for image gallery previews.',
    component: ImageCardStackPlayground,
    layout: 'full',
    props: [
      longText(
        'items',
        'Gallery items with optional aspect ratio values (width/height).',
        CARD_STACKS['Mixed Ratios'].items,
        10,
      ),
      number('maxRotate', 'Maximum baseline random card rotation in degrees.', 5, {
        min: 0,
        max: 16,
        step: 1,
      }),
    ],
    variants: Object.entries(CARD_STACKS).map(([name, props]) => ({ name, props })),
  }),
  entry({
    id: 'markdown-image-block',
    name: 'MarkdownImageBlock',
    category: 'Markdown',
    description: 'Renders ```image-preview blocks with card-stack galleries and fullscreen overlay support.',
    component: MarkdownImageBlock,
    layout: 'top',
    wrapper: MarkdownImageBlockWrapper,
    props: [longText('code', 'JSON spec for image-preview block.', IMAGE_PREVIEWS.default, 12)],
    variants: specs(IMAGE_PREVIEWS),
  }),
  entry({
    id: 'rich-block-interaction-parity',
    name: 'RichBlockInteractionParity',
    category: 'Markdown',
    description:
      'Single playground fixture to verify inline + fullscreen interaction parity across Mermaid and image-preview blocks.',
    component: Markdown,
    layout: 'top',
    wrapper: MarkdownImageBlockWrapper,
    props: [
      longText('children', 'Markdown fixture for parity checks', blockParity, 20),
      choice('mode', 'Render mode controlling formatting level', 'full', MODES),
    ],
    variants: [{ name: 'Parity Fixture', props: { children: blockParity, mode: 'full' } }],
    mockData: clickLoggers,
  }),
]
