import { useMemo } from 'react'
import { cn } from '../lib/cn'
import { useStableCallbacks } from '../lib/use-stable-callbacks'
import { arrangeSections, useClosedSections } from './collapsible-sections'
import { closeOpenMarks } from './close-open-marks'
import { copyWithTables } from '../tables/copy-with-tables'
import { CollapsibleHeading } from './CollapsibleHeading'
import {
  MarkdownContext,
  UnfinishedFenceContext,
  type BrokenChart,
  type MarkdownSettings,
  type RenderMode,
} from './markdown-context'
import { LazyBlocks } from './LazyBlocks'
import { MarkdownBlock } from './MarkdownBlock'
import { splitMarkdownBlocks } from './split-blocks'
import './markdown.css'

export type { RenderMode }

export interface MarkdownProps {
  children: string
  mode?: RenderMode
  isAnswer?: boolean
  /** The text is still being written. */
  isStreaming?: boolean
  /** Headings close what stands below them; needs a provider above. */
  collapsible?: boolean
  /** Draws what is far from the view as plain text until it comes near. */
  isLazy?: boolean
  className?: string
  onUrlClick?: (url: string) => void
  onFileClick?: (path: string) => void
  /** Where blocks find the files that they name without a folder. */
  folder?: string
  /** Where its writer worked: files are looked for there as well. */
  workingFolder?: string
  /** As they were when the text was written: see `nameShownFiles`. */
  shownFiles?: MarkdownSettings['shownFiles']
  onChartError?: (chart: BrokenChart) => void
}

export function Markdown({
  children,
  mode = 'minimal',
  isAnswer,
  isStreaming = false,
  collapsible = false,
  isLazy = false,
  className,
  onUrlClick,
  onFileClick,
  folder,
  workingFolder,
  shownFiles,
  onChartError,
}: MarkdownProps) {
  const { blocks, isFenceOpen, notes: names } = useMemo(() => splitMarkdownBlocks(children), [children])
  const notes = names?.join('\n')
  const callbacks = useStableCallbacks({ onUrlClick, onFileClick, onChartError })
  const settings = useMemo(
    () => ({ mode, isAnswer, folder, workingFolder, shownFiles, notes, ...callbacks }),
    [mode, isAnswer, folder, workingFolder, shownFiles, notes, callbacks],
  )
  const sections = useClosedSections()
  const arranged = collapsible && sections ? arrangeSections(blocks, sections.closed) : undefined
  const draw = (block: string, i: number) => {
    const { id, isClosed, isHidden } = arranged?.[i] ?? {}
    if (isHidden) return null
    const isGrowing = isStreaming && i === blocks.length - 1
    const text = isGrowing && !isFenceOpen ? closeOpenMarks(block) : block
    return (
      // A block keeps its place while the text grows, and its drawing with it.
      <UnfinishedFenceContext key={i} value={isGrowing && isFenceOpen}>
        {id !== undefined && sections ? (
          <CollapsibleHeading id={id} text={text} isClosed={isClosed} onToggle={sections.toggle} />
        ) : (
          <MarkdownBlock text={text} />
        )}
      </UnfinishedFenceContext>
    )
  }
  return (
    <MarkdownContext value={settings}>
      <div
        className={cn('markdown', className)}
        data-mode={mode}
        onCopy={({ nativeEvent }) => copyWithTables(nativeEvent)}
      >
        {isLazy ? <LazyBlocks blocks={blocks} draw={draw} /> : blocks.map(draw)}
      </div>
    </MarkdownContext>
  )
}
