import type { Options } from 'react-markdown'
import rehypeKatex from 'rehype-katex'

/** How formulas are drawn. No measure in one is longer than a line of an answer, or it would cover what stands around. */
export const FORMULA_PLUGINS: Options['rehypePlugins'] = [
  [rehypeKatex, { errorColor: 'var(--destructive-text)', maxSize: 40 }],
]
