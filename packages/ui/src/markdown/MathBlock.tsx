import 'katex/dist/katex.min.css'
import ReactMarkdown from 'react-markdown'
import rehypeKatex from 'rehype-katex'
import remarkMath from 'remark-math'
import { PLUGINS, keepAddress } from './block-options'
import { MARKDOWN_ELEMENTS } from './markdown-elements'

/** A single dollar sign that is left is money. */
const MATH_PLUGINS = [...PLUGINS, [remarkMath, { singleDollarTextMath: false }]] as typeof PLUGINS

/** A text with formulas, which need a library of their own. */
export default function MathBlock({ text }: { text: string }) {
  return (
    <ReactMarkdown
      remarkPlugins={MATH_PLUGINS}
      rehypePlugins={[[rehypeKatex, { errorColor: 'var(--destructive-text)' }]]}
      components={MARKDOWN_ELEMENTS}
      urlTransform={keepAddress}
    >
      {text}
    </ReactMarkdown>
  )
}
