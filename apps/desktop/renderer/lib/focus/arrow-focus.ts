import type { KeyboardEvent } from 'react'

/** Up, Down, Home and End go through these controls, and around their ends. Gives whether the key was one of them. */
export function focusByArrows(event: KeyboardEvent, stops: HTMLElement[]): boolean {
  const place = stops.indexOf(event.target as HTMLElement)
  if (place < 0) return false
  const target = {
    ArrowDown: stops[(place + 1) % stops.length],
    ArrowUp: stops.at(place - 1),
    Home: stops[0],
    End: stops.at(-1),
  }[event.key]
  if (!target) return false
  target.focus()
  event.preventDefault()
  return true
}
