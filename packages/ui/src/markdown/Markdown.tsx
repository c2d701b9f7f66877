import { memo, useMemo } from 'react'
import ReactMarkdown from 'react-markdown'
import remarkGfm from 'remark-gfm'
import { cn } from '../lib/cn'
import { useStableCallbacks } from '../lib/use-stable-callbacks'
import { arrangeSections, useClosedSections } from './collapsible-sections'
import { SectionToggle } from './SectionToggle'
import { MarkdownContext, UnfinishedFenceContext, type RenderMode } from './markdown-context'
import { MARKDOWN_ELEMENTS } from './markdown-elements'
import { remarkLineBreaks } from './remark-line-breaks'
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
}

export function Markdown({
  children,
  mode = 'minimal',
  isStreaming = false,
  collapsible = false,
  className,
  onUrlClick,
  onFileClick,
}: MarkdownProps) {
  const { blocks, isFenceOpen } = useMemo(() => splitMarkdownBlocks(children), [children])
  const callbacks = useStableCallbacks({ onUrlClick, onFileClick })
  const settings = useMemo(() => ({ mode, ...callbacks }), [mode, callbacks])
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

const PLUGINS = [remarkGfm, remarkLineBreaks]

/** Any address is kept: a link is only ever opened by its click, which looks at where it leads. */
const keepAddress = (url: string) => url

const MarkdownBlock = memo(function MarkdownBlock({ text }: { text: string }) {
  return (
    <ReactMarkdown remarkPlugins={PLUGINS} components={MARKDOWN_ELEMENTS} urlTransform={keepAddress}>
      {text}
    </ReactMarkdown>
  )
})
