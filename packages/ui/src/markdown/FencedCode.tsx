/*
 * Chooses how a fenced block is drawn, by its language. A language without a block of its own, and
 * everything in terminal mode, falls to CodeBlock. While the fence is still being written, diff
 * and json show as growing code and the other special blocks as a placeholder. Once finished, the
 * block is drawn inside an error boundary and a Suspense that shows the same placeholder while its
 * module loads.
 */
import { indentJson } from '@lumet/core/exact-json'
import { Suspense, lazy, use, type ComponentType } from 'react'
import { HighlightedDiffViewer } from '../code/HighlightedDiffViewer'
import { CopyButton } from '../controls/CopyButton'
import { BlockErrorBoundary } from './blocks/BlockFallback'
import { BlockPlaceholder } from './blocks/BlockPlaceholder'
import { MarkdownDatatableBlock } from './blocks/MarkdownDatatableBlock'
import { MarkdownImageBlock } from './blocks/MarkdownImageBlock'
import { MarkdownSpreadsheetBlock } from './blocks/MarkdownSpreadsheetBlock'
import { CodeBlock } from './CodeBlock'
import { MarkdownContext, UnfinishedFenceContext } from './markdown-context'

type Block = ComponentType<{ code: string }>

/**
 * Names are matched exactly as written here. DiffBlock and JsonBlock stand further down and can be
 * used already only because function declarations are hoisted; as constants they would throw here.
 */
const BLOCKS = new Map<string, Block>([
  ['datatable', MarkdownDatatableBlock],
  ['spreadsheet', MarkdownSpreadsheetBlock],
  ['image-preview', MarkdownImageBlock],
  ['diff', DiffBlock],
  ['json', JsonBlock],
  ['latex', lazy(() => import('./blocks/LatexBlock'))],
  ['math', lazy(() => import('./blocks/FormulaBlock'))],
  ['chart', lazy(() => import('./blocks/ChartBlock'))],
  ['mermaid', lazy(() => import('./blocks/MermaidBlock'))],
  ['html-preview', lazy(() => import('./blocks/HtmlPreviewBlock'))],
  ['pdf-preview', lazy(() => import('./blocks/PdfPreviewBlock'))],
])

/** These can be read line by line while they are written. */
const GROWING = new Set(['diff', 'json'])

interface FencedCodeProps {
  code: string
  language: string
  /** Nothing stands below it yet. */
  isLast: boolean
}

/** The language of a fenced block says how it is shown. */
export function FencedCode({ code, language, isLast }: FencedCodeProps) {
  const { mode } = use(MarkdownContext)
  // The context speaks for the whole markdown block, which may hold several fences, such as in a
  // list; only the last of them can be open.
  const isUnfinished = use(UnfinishedFenceContext) && isLast
  const Block = mode === 'terminal' ? undefined : BLOCKS.get(language)
  if (!Block || (isUnfinished && GROWING.has(language))) {
    // Even in minimal mode the full form is used, so the language is named.
    return <CodeBlock code={code} language={language} mode={mode === 'terminal' ? mode : 'full'} />
  }
  const placeholder = <BlockPlaceholder isChart={language === 'chart'} />
  if (isUnfinished) return placeholder
  return (
    <BlockErrorBoundary code={code} language={language}>
      <Suspense fallback={placeholder}>
        <Block code={code} />
      </Suspense>
    </BlockErrorBoundary>
  )
}

function DiffBlock({ code }: { code: string }) {
  return (
    <div className="group/code relative overflow-hidden rounded-lg shadow-thin">
      <HighlightedDiffViewer original="" modified="" unifiedDiff={code} namesFiles />
      {/* Git takes no diff whose last line has no end. */}
      <CopyButton
        text={`${code}\n`}
        className="absolute top-0 right-1 opacity-0 group-hover/code:opacity-100 focus-visible:opacity-100"
      />
    </div>
  )
}

function JsonBlock({ code }: { code: string }) {
  return <CodeBlock code={inLines(code)} language="json" />
}

/** Agents often write it on one line. */
function inLines(code: string): string {
  // Code that already has lines keeps its writer's layout.
  if (code.includes('\n')) return code
  try {
    return indentJson(code)
  } catch {
    // What can't be indented is shown as it was written.
    return code
  }
}
