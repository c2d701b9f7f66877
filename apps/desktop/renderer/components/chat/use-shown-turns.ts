import type { Turn } from '@lumet/ui/chat/turn-types'
import { useState } from 'react'
import { getTurnKey } from './turn-keys'

/** What is drawn at once: so many turns, or fewer long ones. */
const TURNS_PER_PAGE = 20
const TEXT_PER_PAGE = 4000
/** A question and its answer. While that is written, no other turn goes. */
const LAST_TURNS = 2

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
  const start = held >= 0 ? held : findPageStart(turns, turns.length)
  const showFrom = (index: number) => {
    if (index < start) setFirst(turns[Math.max(0, index)])
  }
  return {
    start,
    showFrom,
    showMore: () => showFrom(findPageStart(turns, start)),
    holdStart: () => setFirst(turns[start]),
    showLast: () => setFirst(undefined),
  }
}

/** The first turn of the page that ends before `end`: a question, unless too many answers follow it. */
function findPageStart(turns: readonly Turn[], end: number): number {
  let start = Math.max(0, end - LAST_TURNS)
  let length = turns.slice(start, end).reduce((sum, turn) => sum + getFinishedLength(turn), 0)
  while (
    start > 0 &&
    end - start < TURNS_PER_PAGE &&
    (length < TEXT_PER_PAGE || turns[start]!.type === 'assistant')
  ) {
    length += getTextLength(turns[--start]!)
  }
  return start
}

/** While an answer grows, the turns before it stay. */
const getFinishedLength = (turn: Turn) =>
  turn.type === 'assistant' && turn.isStreaming ? 0 : getTextLength(turn)

const textLengths = new WeakMap<Turn, number>()

function getTextLength(turn: Turn): number {
  const known = textLengths.get(turn)
  if (known !== undefined) return known
  const text = turn.type === 'assistant' ? turn.response?.text : turn.message.content
  textLengths.set(turn, text?.length ?? 0)
  return text?.length ?? 0
}

/** A turn that has changed since is another record. */
function findTurn(turns: readonly Turn[], turn: Turn): number {
  const index = turns.indexOf(turn)
  if (index >= 0) return index
  const key = getTurnKey(turn)
  return turns.findIndex((other) => getTurnKey(other) === key)
}
