/**
 * Shows a row of a list that was scrolled away. It scrolls nothing but the list: panels beside it stay where they are.
 * As the `ref` of the selected row, it gives the list its place again when it comes back.
 */
export function bringIntoView(row: HTMLElement | null): void {
  const list = row?.closest('[data-radix-scroll-area-viewport], .overflow-y-auto')
  if (!row || !list) return
  const [{ top, bottom }, view] = [row.getBoundingClientRect(), list.getBoundingClientRect()]
  if (bottom <= view.top) list.scrollTop += top - view.top
  if (top >= view.bottom) list.scrollTop += bottom - view.bottom
}
