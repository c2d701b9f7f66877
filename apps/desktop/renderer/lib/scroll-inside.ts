import type { KeyboardEvent } from 'react'

/** In heights of what is seen. */
const STEPS: Record<string, number> = {
  ArrowDown: 0.1,
  ArrowUp: -0.1,
  PageDown: 0.9,
  PageUp: -0.9,
  End: 1e6,
  Home: -1e6,
}

/** For what gets the focus as a whole, and of which only a part scrolls: the browser would look for one around it. */
export function scrollInside(event: KeyboardEvent<HTMLElement>): void {
  const { target, currentTarget, key } = event
  const step = STEPS[key]
  if (!step || target !== currentTarget || event.ctrlKey || event.metaKey || event.altKey) return
  const parts = currentTarget.querySelectorAll('[data-radix-scroll-area-viewport], .overflow-y-auto')
  const scroller = [...parts].find(({ scrollHeight, clientHeight }) => scrollHeight > clientHeight)
  scroller?.scrollBy({ top: step * scroller.clientHeight })
}
