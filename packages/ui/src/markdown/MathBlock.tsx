import 'katex/dist/katex.min.css'
import ReactMarkdown, { type Components, type Options } from 'react-markdown'
import remarkMath from 'remark-math'
import { keepAddress, type PLUGINS } from './block-options'
import { FORMULA_PLUGINS } from './formula-options'

/** A single dollar sign that is left is money. */
const MATH: (typeof PLUGINS)[number] = [remarkMath, { singleDollarTextMath: false }]

interface MathBlockProps {
  text: string
  plugins: typeof PLUGINS
  notes: Options['remarkRehypeOptions']
  elements: Components
}

/** A text with formulas, which need a library of their own. */
export default function MathBlock({ text, plugins, notes, elements }: MathBlockProps) {
  return (
    <ReactMarkdown
      remarkPlugins={[...plugins, MATH]}
      remarkRehypeOptions={notes}
      rehypePlugins={FORMULA_PLUGINS}
      components={elements}
      urlTransform={keepAddress}
    >
      {text}
    </ReactMarkdown>
  )
}
