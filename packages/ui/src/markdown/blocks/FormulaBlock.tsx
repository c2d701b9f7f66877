/*
 * Sets bare TeX as a display formula by fencing it in double dollars for the Markdown renderer.
 */
import 'katex/dist/katex.min.css'
import ReactMarkdown from 'react-markdown'
import remarkMath from 'remark-math'
import { FORMULA_PLUGINS } from '../formula-options'

export default function FormulaBlock({ code }: { code: string }) {
  return (
    <ReactMarkdown remarkPlugins={[remarkMath]} rehypePlugins={FORMULA_PLUGINS}>
      {`$$\n${code}\n$$`}
    </ReactMarkdown>
  )
}
