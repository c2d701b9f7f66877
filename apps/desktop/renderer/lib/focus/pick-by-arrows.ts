import type { KeyboardEvent } from 'react'

const STEPS: Record<string, number> = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 }

/** For the `onKeyDown` of a group of radio buttons or tabs: the arrow keys pick the next one, and go around its ends. */
export function pickByArrows(event: KeyboardEvent<HTMLElement>): void {
  const step = STEPS[event.key]
  const choices = [
    ...event.currentTarget.querySelectorAll<HTMLElement>(':is([role=radio], [role=tab]):not(:disabled)'),
  ]
  const place = choices.indexOf(event.target as HTMLElement)
  if (!step || place < 0) return
  event.preventDefault()
  const next = choices[(place + step + choices.length) % choices.length]!
  next.focus()
  // Some can be taken back by another click.
  if ((next.ariaChecked ?? next.ariaSelected) !== 'true') next.click()
}
