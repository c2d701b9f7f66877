import { withoutOverrides } from '@lumet/core/show-hidden'
import { Suspense, lazy, useContext } from 'react'
import { useTranslation } from 'react-i18next'
import ReactMarkdown, { type Components, type Options } from 'react-markdown'
import { ANSWER_PLUGINS, PLUGINS, keepAddress } from './block-options'
import { MarkdownContext } from './markdown-context'
import { writeMathMarks } from './math-marks'

const MathBlock = lazy(() => import('./MathBlock'))

export function ParsedMarkdown({ text: written, elements }: { text: string; elements: Components }) {
  const text = withoutOverrides(written)
  const { t } = useTranslation()
  const plugins = useContext(MarkdownContext).isAnswer ? ANSWER_PLUGINS : PLUGINS
  // Read out by screen readers.
  const notes: Options['remarkRehypeOptions'] = {
    footnoteLabel: t('markdown.footnotes'),
    footnoteBackLabel: t('markdown.backToText'),
  }
  const plain = (
    <ReactMarkdown
      remarkPlugins={plugins}
      remarkRehypeOptions={notes}
      components={elements}
      urlTransform={keepAddress}
    >
      {text}
    </ReactMarkdown>
  )
  const marked = writeMathMarks(text)
  if (!marked.includes('$$')) return plain
  return (
    <Suspense fallback={plain}>
      <MathBlock text={marked} plugins={plugins} notes={notes} elements={elements} />
    </Suspense>
  )
}
