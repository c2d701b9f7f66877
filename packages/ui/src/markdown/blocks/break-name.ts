import { textWidth } from './chart-room'

const SIGNS = new Intl.Segmenter(undefined, { granularity: 'grapheme' })
const SIGN_WIDTH = 12

/** These are two signs to the chart's own line breaks, which would leave halves of them. */
export const hasWideSigns = (name: unknown) => typeof name === 'string' && /[\uD800-\uDFFF]/.test(name)

/** In lines of that width: Latin words stay whole, all else may be parted anywhere but within a sign such as 🔥. */
export function breakName(name: string, width: number): string {
  const parts = (name.match(/[!-~]+|[^!-~]+/g) ?? []).flatMap((run) =>
    /[!-~]/.test(run) ? run : Array.from(SIGNS.segment(run), ({ segment }) => segment),
  )
  let taken = 0
  return parts
    .map((part) => {
      const size = /[!-~]/.test(part) ? textWidth(part) : SIGN_WIDTH
      const isNext = taken > 0 && taken + size > width
      taken = isNext ? size : taken + size
      return isNext ? `\n${part}` : part
    })
    .join('')
}
