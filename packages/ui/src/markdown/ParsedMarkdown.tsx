import { Suspense, lazy } from 'react'
import ReactMarkdown, { type Components } from 'react-markdown'
import { PLUGINS, keepAddress } from './block-options'
import { writeMathMarks } from './math-marks'

const MathBlock = lazy(() => import('./MathBlock'))

export function ParsedMarkdown({ text, elements }: { text: string; elements: Components }) {
  const plain = (
    <ReactMarkdown remarkPlugins={PLUGINS} components={elements} urlTransform={keepAddress}>
      {text}
    </ReactMarkdown>
  )
  const marked = writeMathMarks(text)
  if (!marked.includes('$$')) return plain
  return (
    <Suspense fallback={plain}>
      <MathBlock text={marked} elements={elements} />
    </Suspense>
  )
}
