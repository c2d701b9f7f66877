import 'katex/dist/katex.min.css'
import ReactMarkdown, { type Components } from 'react-markdown'
import rehypeKatex from 'rehype-katex'
import remarkMath from 'remark-math'
import { PLUGINS, keepAddress } from './block-options'

/** A single dollar sign that is left is money. */
const MATH_PLUGINS = [...PLUGINS, [remarkMath, { singleDollarTextMath: false }]] as typeof PLUGINS

/** A text with formulas, which need a library of their own. */
export default function MathBlock({ text, elements }: { text: string; elements: Components }) {
  return (
    <ReactMarkdown
      remarkPlugins={MATH_PLUGINS}
      rehypePlugins={[[rehypeKatex, { errorColor: 'var(--destructive-text)' }]]}
      components={elements}
      urlTransform={keepAddress}
    >
      {text}
    </ReactMarkdown>
  )
}
