/*
 * Draws a diff as rows of coloured code, in one column or with the old side to the left of the
 * new. The diff comes from comparing two texts or from reading a ready one, and both of its texts
 * go whole to the highlighting hook. A section becomes a fold button or blocks of rows, and a
 * block far from the view holds plain text until it comes near. Rows carry indices rather than
 * text, so rows, lines and chunks must stem from the same diff.
 */
import { ChevronsUpDown } from 'lucide-react'
import { Fragment, useMemo, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { cn } from '../lib/cn'
import { useComesNear } from '../lib/use-comes-near'
import { CHUNK_LINES, type CodeChunk } from './code-chunks'
import { diffTexts, readUnifiedDiff, type Diff, type DiffRow, type DiffSection } from './diff-rows'
import { useHighlightTheme, type HighlightThemeOptions } from './highlight-theme'
import { drawToken } from './HighlightedCode'
import { markTokens } from './mark-tokens'
import { useHighlightedCode } from './use-highlighted-code'

export type DiffLayout = 'unified' | 'split'

export interface HighlightedDiffViewerProps extends HighlightThemeOptions {
  original: string
  modified: string
  /** A ready diff in place of the two texts. */
  unifiedDiff?: string
  language?: string
  layout?: DiffLayout
  /** Say above the changes of each file of a ready diff which it is. */
  namesFiles?: boolean
  className?: string
}

export function HighlightedDiffViewer({
  original,
  modified,
  unifiedDiff,
  ...props
}: HighlightedDiffViewerProps) {
  // Memoised for more than speed: `DiffView` remembers opened folds by the section objects in this
  // diff, so a fresh diff on each render would close them again.
  const diff = useMemo(
    () => (unifiedDiff ? readUnifiedDiff(unifiedDiff) : diffTexts(original, modified)),
    [original, modified, unifiedDiff],
  )
  return <DiffView diff={diff} {...props} />
}

interface DiffViewProps extends Omit<HighlightedDiffViewerProps, 'original' | 'modified' | 'unifiedDiff'> {
  diff: Diff
}

export function DiffView({
  diff,
  language = 'text',
  layout = 'unified',
  namesFiles,
  className,
  ...options
}: DiffViewProps) {
  const theme = useHighlightTheme(options)
  // Folded lines are handed over too, so a row's `oldIndex` or `newIndex` is also its place in
  // these chunks.
  const oldChunks = useHighlightedCode(diff.oldText, language, theme)
  const newChunks = useHighlightedCode(diff.newText, language, theme)
  const oldLines = useMemo(() => diff.oldText.split('\n'), [diff])
  const newLines = useMemo(() => diff.newText.split('\n'), [diff])
  // Holds section objects, not positions. A new diff brings new objects, so its folds start closed
  // even where a section stands at the same index.
  const [unfolded, setUnfolded] = useState<ReadonlySet<DiffSection>>(new Set())
  return (
    <pre
      className={cn('code-lines diff m-0', !diff.isNumbered && 'diff-unnumbered', className)}
      data-layout={layout}
    >
      {diff.sections.map((section, index) =>
        section.isFolded && !unfolded.has(section) ? (
          <Fold
            key={index}
            lines={section.rows.length}
            onOpen={() => setUnfolded(new Set(unfolded).add(section))}
          />
        ) : (
          <Fragment key={index}>
            {namesFiles && section.fileName && (
              <span
                data-search-exclude="true"
                className="block bg-foreground/4 px-3 py-1 pr-9 font-sans text-xs text-muted-foreground select-none"
              >
                {section.fileName}
              </span>
            )}
            <Section section={section} layout={layout} {...{ oldLines, newLines, oldChunks, newChunks }} />
          </Fragment>
        ),
      )}
    </pre>
  )
}

function Fold({ lines, onOpen }: { lines: number; onOpen: () => void }) {
  const { t } = useTranslation()
  return (
    <button
      type="button"
      onClick={onOpen}
      className="flex w-full items-center gap-2 bg-foreground/4 px-3 py-1 font-sans text-xs text-muted-foreground transition-colors hover:bg-foreground/8 hover:text-foreground"
    >
      <ChevronsUpDown className="size-3.5" />
      {t('diff.unchangedLines', { count: lines })}
    </button>
  )
}

interface SectionProps {
  section: DiffSection
  layout: DiffLayout
  oldLines: string[]
  newLines: string[]
  oldChunks: CodeChunk[]
  newChunks: CodeChunk[]
}

function Section({ section: { rows }, layout, ...texts }: SectionProps) {
  const pairs: RowPair[] = layout === 'split' ? pairSides(rows) : rows.map((row) => [row])
  // Blocks are cut within one section: 250 pairs start blocks at 0, 100 and 200, and the last one
  // gets 50 pairs.
  const starts = pairs.map((_, index) => index).filter((index) => index % BLOCK_ROWS === 0)
  return starts.map((start) => (
    <Block
      key={start}
      pairs={pairs.slice(start, start + BLOCK_ROWS)}
      isDrawnAtOnce={pairs.length <= MAX_ROWS_AT_ONCE}
      {...texts}
    />
  ))
}

/** What stands in one row: a line, or the old line and the new one. */
type RowPair = [DiffRow | undefined, (DiffRow | undefined)?]

const BLOCK_ROWS = 100
/**
 * Counted over the whole section, not a block: with 300 pairs all three blocks get
 * `isDrawnAtOnce`, with 301 none of the four does.
 */
const MAX_ROWS_AT_ONCE = 300

interface BlockProps extends Omit<SectionProps, 'section' | 'layout'> {
  pairs: RowPair[]
  isDrawnAtOnce: boolean
}

/** Rows that are drawn once they come near the view. Until then they are one plain text, which can be copied. */
function Block({ pairs, isDrawnAtOnce, oldLines, newLines, oldChunks, newChunks }: BlockProps) {
  const ref = useRef<HTMLSpanElement>(null)
  const isNear = useComesNear(ref, isDrawnAtOnce)
  const draw = (row: DiffRow | undefined, isOld: boolean) => (
    <DiffLine row={row} isOld={isOld} chunks={isOld ? oldChunks : newChunks} />
  )
  if (!isNear) {
    // A removed row has no `newIndex`, so the lookup at -1 finds nothing and the old line is
    // taken. An empty line is still a string and stays, while an absent side adds nothing.
    const lines = pairs
      .flat()
      .flatMap((row) => (row ? (newLines[row.newIndex ?? -1] ?? oldLines[row.oldIndex ?? -1] ?? []) : []))
    // One `lh` per pair reserves the space of the real rows, so the scroll length holds when they
    // replace the text, as long as each row takes one line.
    return (
      <span ref={ref} className="diff-block diff-far" style={{ height: `${pairs.length}lh` }}>
        {lines.join('\n')}
      </span>
    )
  }
  // In the split layout a pair has two places, so the first cell reads the old side even for an
  // unchanged row. In the unified layout `others` is empty, and only a removed row reads the old
  // side.
  return (
    <span className="diff-block">
      {pairs.map(([row, ...others], index) => (
        <span key={index} className="diff-row">
          {draw(row, others.length > 0 || row?.kind === 'removed')}
          {others.map((other, side) => (
            <Fragment key={side}>{draw(other, false)}</Fragment>
          ))}
        </span>
      ))}
    </span>
  )
}

const SIGNS = { same: ' ', added: '+', removed: '−' }

function DiffLine({ row, isOld, chunks }: { row: DiffRow | undefined; isOld: boolean; chunks: CodeChunk[] }) {
  // An absent side still gets an element, so a split row has two cells in any case.
  if (!row) return <span className="diff-line" data-kind="none" />
  const index = (isOld ? row.oldIndex : row.newIndex) ?? 0
  const tokens = chunks[Math.floor(index / CHUNK_LINES)]?.lines[index % CHUNK_LINES] ?? []
  return (
    <span
      className="diff-line"
      data-kind={row.kind}
      data-old={row.oldNumber ?? ''}
      data-new={row.newNumber ?? ''}
      data-sign={SIGNS[row.kind]}
    >
      {markTokens(tokens, row.changed).map((token, i) =>
        token.isMarked ? <mark key={i}>{drawToken(token, i)}</mark> : drawToken(token, i),
      )}
    </span>
  )
}

/** What was removed to the left of what came in its place. */
function pairSides(rows: DiffRow[]): RowPair[] {
  const pairs: RowPair[] = []
  // The first pair whose right side an added row may still fill. After one unchanged and two
  // removed rows it is 1, so the next added row lands beside the first removed one and moves it to
  // 2.
  let free = 0
  for (const row of rows) {
    if (row.kind === 'added' && free < pairs.length) pairs[free++]![1] = row
    else {
      pairs.push(row.kind === 'added' ? [undefined, row] : [row, row.kind === 'same' ? row : undefined])
      // An unchanged row, or an added one without a partner, closes the run: later added rows must
      // not be placed above it, or the new side would lose its order.
      if (row.kind !== 'removed') free = pairs.length
    }
  }
  return pairs
}
