import 'katex/dist/katex.min.css'
import ReactMarkdown, { type Components, type Options } from 'react-markdown'
import remarkMath from 'remark-math'
import { PLUGINS, keepAddress } from './block-options'
import { FORMULA_PLUGINS } from './formula-options'

/** A single dollar sign that is left is money. */
const MATH_PLUGINS = [...PLUGINS, [remarkMath, { singleDollarTextMath: false }]] as typeof PLUGINS

interface MathBlockProps {
  text: string
  notes: Options['remarkRehypeOptions']
  elements: Components
}

/** A text with formulas, which need a library of their own. */
export default function MathBlock({ text, notes, elements }: MathBlockProps) {
  return (
    <ReactMarkdown
      remarkPlugins={MATH_PLUGINS}
      remarkRehypeOptions={notes}
      rehypePlugins={FORMULA_PLUGINS}
      components={elements}
      urlTransform={keepAddress}
    >
      {text}
    </ReactMarkdown>
  )
}
