type Span = Pick<DOMRect, 'top' | 'bottom'>

const GAP = 8
const WIDTH = 356
/** A title, and a line below it. */
const HEIGHT = 66
const CONTROLS = 'button, a, input, select, textarea, [contenteditable=true]'

/** The highest place, from `top` to `end`, at which a notice covers the fewest of these. */
export function choosePlace(covered: Span[], top: number, end: number): number {
  const countAt = (y: number) => covered.filter((each) => each.top < y + HEIGHT && each.bottom > y).length
  const places = covered.map(({ bottom }) => bottom + GAP).filter((y) => y > top && y <= end)
  return [top, ...places.sort((a, b) => a - b)].reduce((best, y) => (countAt(y) < countAt(best) ? y : best))
}

/** Where a notice at the window's right edge, `top` or more below its upper one, stands in the way of nothing. */
export function findPlace(top: number, right: number): number {
  const [from, to] = [innerWidth - right - WIDTH, innerWidth - right]
  const controls = [...document.querySelectorAll(CONTROLS)].flatMap((control) => {
    const rect = control.getBoundingClientRect()
    const isThere = rect.width > 0 && rect.left < to && rect.right > from && rect.bottom > top
    const isSeen = isThere && control.checkVisibility({ opacityProperty: true, visibilityProperty: true })
    return isSeen && !control.closest('[data-sonner-toaster]') ? rect : []
  })
  return choosePlace(controls, top, innerHeight / 2)
}
