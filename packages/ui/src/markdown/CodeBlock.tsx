/*
 * Shows code in one of three ways. Terminal mode gives a bare pre, with no highlighting and no
 * button; the other two give a highlighted box whose copy button appears on hover or focus. Full
 * adds a line on top for the language, while minimal has none and pads the code there instead.
 */
import { HighlightedCode } from '../code/HighlightedCode'
import { CopyButton } from '../controls/CopyButton'
import { cn } from '../lib/cn'
import type { RenderMode } from './markdown-context'

export interface CodeBlockProps {
  code: string
  /**
   * Left out or empty, the code is highlighted as text.
   */
  language?: string
  mode?: RenderMode
  className?: string
}

export function CodeBlock({ code, language, mode = 'full', className }: CodeBlockProps) {
  if (mode === 'terminal') return <pre className={cn('markdown-code', className)}>{code}</pre>
  return (
    <div className={cn('group/code relative overflow-hidden rounded-lg bg-muted shadow-thin', className)}>
      {mode === 'full' && (
        <div
          data-search-exclude="true"
          className="flex h-8 items-center justify-between pr-1 pl-3 text-2xs text-muted-foreground select-none"
        >
          <span>{language}</span>
        </div>
      )}
      <CopyButton
        text={code}
        className="absolute top-0.5 right-1 opacity-0 group-hover/code:opacity-100 focus-visible:opacity-100"
      />
      <pre className={cn('markdown-code overflow-x-auto px-3 pb-3', mode === 'minimal' && 'pt-3')}>
        <HighlightedCode code={code} language={language || 'text'} />
      </pre>
    </div>
  )
}
