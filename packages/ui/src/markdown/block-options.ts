import type { Options } from 'react-markdown'
import remarkGfm from 'remark-gfm'
import { remarkDepthLimit } from './remark-depth-limit'
import { remarkLineBreaks } from './remark-line-breaks'

export const PLUGINS: NonNullable<Options['remarkPlugins']> = [remarkGfm, remarkDepthLimit, remarkLineBreaks]

/** Any address is kept: a link is only ever opened by its click, which looks at where it leads. */
export const keepAddress = (url: string) => url
