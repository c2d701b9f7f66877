/*
 * Turns markdown into elements, with the plugin list chosen by whether the context marks an
 * answer. The formula library is loaded only for a text that needs it, and until it arrives the
 * same text is shown without formulas.
 */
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
  const notes: Options['remarkRehypeOptions'] = {
    // Read out by screen readers.
    footnoteLabel: t('markdown.footnotes'),
    // An arrow would lead nowhere, as no link leads to a place in the page, and get into copies.
    footnoteBackContent: () => '',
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
  // Only the formula path gets the rewritten marks; the plain drawing keeps the text without them.
  // MathBlock leaves single dollar signs alone, so a text without a double one has nothing for it
  // to draw.
  const marked = writeMathMarks(text)
  if (!marked.includes('$$')) return plain
  return (
    <Suspense fallback={plain}>
      <MathBlock text={marked} plugins={plugins} notes={notes} elements={elements} />
    </Suspense>
  )
}
