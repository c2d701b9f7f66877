import { useMemo } from 'react'
import { cn } from '../lib/cn'
import { useStableCallbacks } from '../lib/use-stable-callbacks'
import { arrangeSections, useClosedSections } from './collapsible-sections'
import { SectionToggle } from './SectionToggle'
import {
  MarkdownContext,
  UnfinishedFenceContext,
  type BrokenChart,
  type RenderMode,
} from './markdown-context'
import { MarkdownBlock } from './MarkdownBlock'
import { splitMarkdownBlocks } from './split-blocks'
import './markdown.css'

export type { RenderMode }

export interface MarkdownProps {
  children: string
  mode?: RenderMode
  /** The text is still being written. */
  isStreaming?: boolean
  /** Headings close what stands below them; needs a provider above. */
  collapsible?: boolean
  className?: string
  onUrlClick?: (url: string) => void
  onFileClick?: (path: string) => void
  /** Where blocks find the files that they name without a folder. */
  folder?: string
  onChartError?: (chart: BrokenChart) => void
}

export function Markdown({
  children,
  mode = 'minimal',
  isStreaming = false,
  collapsible = false,
  className,
  onUrlClick,
  onFileClick,
  folder,
  onChartError,
}: MarkdownProps) {
  const { blocks, isFenceOpen } = useMemo(() => splitMarkdownBlocks(children), [children])
  const callbacks = useStableCallbacks({ onUrlClick, onFileClick, onChartError })
  const settings = useMemo(() => ({ mode, folder, ...callbacks }), [mode, folder, callbacks])
  const sections = useClosedSections()
  const arranged = collapsible && sections ? arrangeSections(blocks, sections.closed) : undefined
  return (
    <MarkdownContext value={settings}>
      <div className={cn('markdown', className)} data-mode={mode}>
        {blocks.map((text, i) => {
          const section = arranged?.[i]
          if (section?.isHidden) return null
          return (
            // A block keeps its place while the text grows, and its drawing with it.
            <UnfinishedFenceContext key={i} value={isStreaming && isFenceOpen && i === blocks.length - 1}>
              {section?.id !== undefined && sections ? (
                <SectionToggle isClosed={section.isClosed} onToggle={() => sections.toggle(section.id!)}>
                  <MarkdownBlock text={text} />
                </SectionToggle>
              ) : (
                <MarkdownBlock text={text} />
              )}
            </UnfinishedFenceContext>
          )
        })}
      </div>
    </MarkdownContext>
  )
}
