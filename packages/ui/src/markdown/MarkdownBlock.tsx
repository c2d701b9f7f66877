import { Suspense, lazy, memo } from 'react'
import ReactMarkdown from 'react-markdown'
import { PLUGINS, keepAddress } from './block-options'
import { BlockErrorBoundary } from './blocks/BlockFallback'
import { MARKDOWN_ELEMENTS } from './markdown-elements'
import { writeMathMarks } from './math-marks'

const MathBlock = lazy(() => import('./MathBlock'))

/** Drawn again only when its own text changes. */
export const MarkdownBlock = memo(function MarkdownBlock({ text }: { text: string }) {
  const plain = (
    <ReactMarkdown remarkPlugins={PLUGINS} components={MARKDOWN_ELEMENTS} urlTransform={keepAddress}>
      {text}
    </ReactMarkdown>
  )
  const marked = writeMathMarks(text)
  return (
    <BlockErrorBoundary code={text} language="markdown">
      {marked.includes('$$') ? (
        <Suspense fallback={plain}>
          <MathBlock text={marked} />
        </Suspense>
      ) : (
        plain
      )}
    </BlockErrorBoundary>
  )
})
