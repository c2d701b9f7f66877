import type { Options } from 'react-markdown'
import remarkCjkFriendly from 'remark-cjk-friendly'
import remarkCjkFriendlyStrikethrough from 'remark-cjk-friendly-gfm-strikethrough'
import remarkGfm from 'remark-gfm'
import { remarkBareAddresses } from './remark-bare-addresses'
import { remarkBoldMarks } from './remark-bold-marks'
import { remarkBracketedNames } from './remark-bracketed-names'
import { remarkChineseNumbers } from './remark-chinese-numbers'
import { remarkCodesInOrder } from './remark-codes-in-order'
import { remarkDepthLimit } from './remark-depth-limit'
import { remarkFileLinks } from './remark-file-links'
import { remarkGreaterSigns } from './remark-greater-signs'
import { remarkLastCode } from './remark-last-code'
import { remarkLineBreaks } from './remark-line-breaks'
import { remarkListNumbers } from './remark-list-numbers'
import { remarkMultiplications } from './remark-multiplications'
import { remarkPlusSigns } from './remark-plus-signs'
import { remarkSignStars } from './remark-sign-stars'
import { remarkTableCells } from './remark-table-cells'
import { remarkWrittenLines } from './remark-written-lines'

/** One such sign alone stands between two figures: 10~20 元，30~40 件. */
const STRIKETHROUGH = { singleTilde: false }

export const PLUGINS: NonNullable<Options['remarkPlugins']> = [
  [remarkGfm, STRIKETHROUGH],
  remarkCjkFriendly,
  [remarkCjkFriendlyStrikethrough, STRIKETHROUGH],
  remarkBoldMarks,
  remarkSignStars,
  remarkDepthLimit,
  remarkMultiplications,
  remarkListNumbers,
  remarkGreaterSigns,
  remarkBracketedNames,
  remarkPlusSigns,
  remarkTableCells,
  remarkBareAddresses,
  remarkFileLinks,
  remarkChineseNumbers,
  remarkLineBreaks,
  remarkLastCode,
  remarkCodesInOrder,
]

/** Unlike files, whose lines are often cut at a width, agents only end a line where they mean it. */
export const ANSWER_PLUGINS = [...PLUGINS, remarkWrittenLines]

/** Any address is kept: a link is only ever opened by its click, which looks at where it leads. */
export const keepAddress = (url: string) => url
