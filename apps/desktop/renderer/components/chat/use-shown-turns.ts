import type { Turn } from '@lumet/ui/chat/turn-types'
import { useState } from 'react'
import { getTurnKey } from './turn-keys'

/** What is drawn at once: so many turns, or fewer long ones. */
const TURNS_PER_PAGE = 20
const TEXT_PER_PAGE = 4000
/** A question and its answer. While that is written, no other turn goes. */
const LAST_TURNS = 2

/** Turns that are drawn before the one that is wanted. */
const TURNS_BEFORE = 5

export interface ShownTurns {
  /** How many earlier turns are not drawn. */
  start: number
  /** After a jump far up, what stands between that place and the end is not drawn either. */
  gap?: { from: number; to: number }
  showMore: () => void
  /** Also draws this turn and what stands around it. */
  showAround: (index: number) => void
  /** Draws more of what the gap leaves out, where the reader comes to it. */
  fillGap: (isFromAbove: boolean) => void
  /** From now on new turns push no other out. */
  holdStart: () => void
  /** Only the last ones, and as new ones come the first of them go. */
  showLast: () => void
}

interface Held {
  first: Turn
  /** The first turn of the gap, and the one after it. */
  gap?: [Turn, Turn]
}

/** Of a long conversation only its end is drawn, and more of it as one goes up. */
export function useShownTurns(turns: readonly Turn[]): ShownTurns {
  const [held, setHeld] = useState<Held>()
  const first = held ? findTurn(turns, held.first) : -1
  const start = first >= 0 ? first : findPageStart(turns, turns.length)
  const [from = -1, to = -1] = held?.gap?.map((turn) => findTurn(turns, turn)) ?? []
  const gap = first >= 0 && from > first && to > from ? { from, to } : undefined
  const hold = (index: number, left = gap) =>
    setHeld({
      first: turns[index]!,
      gap: left && left.to > left.from ? [turns[left.from]!, turns[left.to]!] : undefined,
    })
  return {
    start,
    gap,
    showMore: () => start > 0 && hold(findPageStart(turns, start)),
    showAround(index) {
      if (index >= start && !isInGap(gap, index)) return
      const before = Math.max(0, index - TURNS_BEFORE)
      hold(before, { from: before + TURNS_PER_PAGE, to: gap?.to ?? start })
    },
    fillGap(isFromAbove) {
      if (!gap) return
      const filled = isFromAbove
        ? { from: gap.from + TURNS_PER_PAGE, to: gap.to }
        : { from: gap.from, to: findPageStart(turns, gap.to) }
      hold(start, filled)
    },
    holdStart: () => turns[start] && hold(start),
    showLast: () => setHeld(undefined),
  }
}

export const isInGap = (gap: ShownTurns['gap'], index: number): boolean =>
  gap !== undefined && index >= gap.from && index < gap.to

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
