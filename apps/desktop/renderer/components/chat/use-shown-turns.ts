import type { Turn } from '@lumet/ui/chat/turn-types'
import { useState } from 'react'
import { getTurnKey } from './turn-keys'

const TURNS_PER_PAGE = 20

export interface ShownTurns {
  /** How many earlier turns are not drawn. */
  start: number
  showMore: () => void
  /** Also draws what stands between this turn and the end. */
  showFrom: (index: number) => void
  /** From now on new turns push no other out. */
  holdStart: () => void
  /** Only the last ones, and as new ones come the first of them go. */
  showLast: () => void
}

/** Of a long conversation only its end is drawn, and more of it as one goes up. */
export function useShownTurns(turns: readonly Turn[]): ShownTurns {
  const [first, setFirst] = useState<Turn>()
  const held = first ? findTurn(turns, first) : -1
  const start = held >= 0 ? held : Math.max(0, turns.length - TURNS_PER_PAGE)
  const showFrom = (index: number) => {
    if (index < start) setFirst(turns[Math.max(0, index)])
  }
  return {
    start,
    showFrom,
    showMore: () => showFrom(start - TURNS_PER_PAGE),
    holdStart: () => setFirst(turns[start]),
    showLast: () => setFirst(undefined),
  }
}

/** A turn that has changed since is another record. */
function findTurn(turns: readonly Turn[], turn: Turn): number {
  const index = turns.indexOf(turn)
  if (index >= 0) return index
  const key = getTurnKey(turn)
  return turns.findIndex((other) => getTurnKey(other) === key)
}
