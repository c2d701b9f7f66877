export interface StackOptions {
  /** Between items while there is room. */
  gap?: number
  /** The least that stays in sight of an item that others cover. */
  minVisible?: number
  /** Taken off the width when items have to move together; at most one gap of it. */
  reservedStart?: number
}

export interface StackedItem {
  marginLeft: number
  /** The opacity's fall toward the covered edge; distances are from that edge. */
  fade?: { start: number; end: number; alpha: number }
}

const FADE_WIDTH = 36
const FADE_BEFORE_NEXT = 24
/** Items closer than this look as if one lay on the other. */
const FADE_GAP = 4

/** Where the items of a row go: apart while they fit, then closer, then one upon the other with equal strips in sight. */
export function layOutStack(
  widths: number[],
  available: number,
  { gap = 8, minVisible = 20, reservedStart = 0 }: StackOptions = {},
): { items: StackedItem[]; isTight: boolean } {
  const count = widths.length
  const total = widths.reduce((sum, width) => sum + width, 0)
  if (count < 2 || total + (count - 1) * gap <= available) {
    return { items: widths.map((_, index) => ({ marginLeft: index && gap })), isTight: false }
  }

  const room = Math.max(0, available - Math.min(reservedStart, gap))
  const strip = Math.max(minVisible, (room - widths.at(-1)!) / (count - 1))
  const narrowest = Math.min(...widths.slice(0, -1))
  const evenGap = Math.min(gap, (room - total) / (count - 1))
  // Glides from even gaps to equal strips.
  const blend = Math.min(1, Math.max(0, (narrowest - strip) / (0.5 * narrowest)))
  const margins = widths.map((_, index) =>
    index === 0 ? 0 : evenGap * (1 - blend) + (strip - widths[index - 1]!) * blend,
  )
  const items = widths.map((width, index): StackedItem => {
    const distance = margins[index + 1]
    const marginLeft = margins[index]!
    if (distance === undefined || distance >= FADE_GAP) return { marginLeft }
    const end = Math.max(0, -distance - FADE_BEFORE_NEXT)
    const start = Math.min(width - 12, end + FADE_WIDTH)
    return { marginLeft, fade: { start, end, alpha: 1 - 0.66 * Math.min(1, (FADE_GAP - distance) / 36) } }
  })
  return { items, isTight: true }
}
