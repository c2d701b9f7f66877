import type { KeyboardEvent } from 'react'

/** The left arrow leads from a row to the header of its group, up and down lead from there to what stands beside it. */
export function moveToOrFromHeader(event: KeyboardEvent<HTMLElement>): void {
  const stops = [...event.currentTarget.querySelectorAll<HTMLElement>('[role="option"], [data-group-header]')]
  const place = stops.indexOf(event.target as HTMLElement)
  const isHeader = (stop?: HTMLElement) => stop?.dataset.groupHeader !== undefined
  if (place < 0) return
  const target = isHeader(stops[place])
    ? { ArrowDown: stops[place + 1], ArrowRight: stops[place + 1], ArrowUp: stops[place - 1] }[event.key]
    : event.key === 'ArrowLeft' && stops.slice(0, place).findLast(isHeader)
  if (!target) return
  event.preventDefault()
  target.focus()
}
