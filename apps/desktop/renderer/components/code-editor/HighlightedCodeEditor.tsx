import type { Extension } from '@codemirror/state'
import { useLoaded } from '@lumet/ui/lib/use-loaded'
import { cn } from '@lumet/ui/lib/cn'
import { useEffect, useEffectEvent, useRef } from 'react'
import { CodeEditor, type CodeEditorProps } from './CodeEditor'

const GRAMMARS: Record<string, () => Promise<Extension>> = {
  markdown: async () => (await import('@codemirror/lang-markdown')).markdown(),
  yaml: async () => (await import('@codemirror/lang-yaml')).yaml(),
  text: async () => [],
}
const ALIASES: Record<string, string> = { md: 'markdown', yml: 'yaml' }

const loadGrammar = (name: string) => (GRAMMARS[name] ?? GRAMMARS.text!)()

export interface HighlightedCodeEditorProps extends Pick<
  CodeEditorProps,
  'value' | 'onChange' | 'readOnly' | 'placeholder' | 'label' | 'className'
> {
  /** Any that is not known is shown as plain text. */
  language?: string
  /** Called once, when the text is there in its colours. */
  onReady?: () => void
}

/** Files to change, in the colours of their language. It fills its parent and scrolls. */
export function HighlightedCodeEditor({
  language = 'markdown',
  onReady,
  className,
  ...props
}: HighlightedCodeEditorProps) {
  const name = language.toLowerCase()
  const { value: grammar, error } = useLoaded(ALIASES[name] ?? name, loadGrammar)
  const isReady = !!grammar || !!error
  const hasReported = useRef(false)
  const reportReady = useEffectEvent(() => {
    if (!hasReported.current) onReady?.()
    hasReported.current = true
  })
  useEffect(() => {
    if (!isReady) return
    const frame = requestAnimationFrame(() => reportReady())
    return () => cancelAnimationFrame(frame)
  }, [isReady])
  return (
    <CodeEditor
      {...props}
      language={grammar}
      className={cn('size-full overflow-y-auto bg-background text-base [&_.cm-editor]:min-h-full', className)}
    />
  )
}
