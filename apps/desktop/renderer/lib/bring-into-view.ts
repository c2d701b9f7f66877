/** So much stays in view above the row: it may be the name of its group. */
const ROOM_ABOVE = 40

/**
 * Shows a row of a list that was scrolled away. It scrolls nothing but the list: panels beside it stay where they are.
 * As the `ref` of the selected row, it gives the list its place again when it comes back.
 */
export function bringIntoView(row: HTMLElement | null): void {
  const list = row?.closest('[data-radix-scroll-area-viewport], .overflow-y-auto')
  if (!row || !list) return
  const [{ top, bottom }, view] = [row.getBoundingClientRect(), list.getBoundingClientRect()]
  if (bottom <= view.top) list.scrollTop += top - view.top - ROOM_ABOVE
  if (top >= view.bottom) list.scrollTop += bottom - view.bottom
}
