/*
 * Detects the language of a text and shows Markdown as a document, anything else in the code
 * viewer. The result is kept until the content changes, so that other renders don't detect it
 * again.
 */
import { useMemo } from 'react'
import { HighlightedCodeViewer } from '../code/HighlightedCodeViewer'
import { detectLanguage } from '../lib/detect-language'
import { DocumentFormattedMarkdownOverlay } from './DocumentFormattedMarkdownOverlay'
import { PreviewFrame, type PreviewProps } from './PreviewFrame'

export interface GenericOverlayProps extends PreviewProps {
  content: string
  title: string
  error?: string
}

/** For texts of which nothing is known: it finds out by itself how to show them. */
export function GenericOverlay({ content, title, error, ...frame }: GenericOverlayProps) {
  const language = useMemo(() => detectLanguage(content), [content])
  if (language === 'markdown') {
    return <DocumentFormattedMarkdownOverlay {...frame} content={content} title={title} error={error} />
  }
  // An empty text still gets its viewer, unless an error is there to explain why nothing came.
  return (
    <PreviewFrame
      {...frame}
      title={title}
      copyText={content || undefined}
      error={error}
      className="overflow-hidden"
    >
      {(content || !error) && (
        <HighlightedCodeViewer code={content} language={language} theme={frame.theme} />
      )}
    </PreviewFrame>
  )
}
