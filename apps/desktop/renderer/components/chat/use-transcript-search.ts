import { findPlaces } from '@lumet/core/find-places'
import { rangeOf, readElementText } from '@lumet/ui/chat/annotations/element-text'
import { paintRanges } from '@lumet/ui/chat/annotations/paint-ranges'
import type { Turn } from '@lumet/ui/chat/turn-types'
import { useAtomValue, useSetAtom } from 'jotai'
import {
  useDeferredValue,
  useEffect,
  useImperativeHandle,
  useMemo,
  useRef,
  useState,
  type RefObject,
} from 'react'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { chatMatchInfoAtom, sessionSearchAtom } from '@/navigation/session-list'
import { findSearchMatches } from './search-matches'
import { findTurnElement } from './turn-elements'
import { isInGap, type ShownTurns } from './use-shown-turns'
import './search-highlight.css'

const MAX_HIGHLIGHT_RANGES = 2000
/** A match this close to an edge of the window is brought to its middle. */
const EDGE = 128

export interface TranscriptSearchOptions {
  sessionId: string
  turns: readonly Turn[]
  shown: Pick<ShownTurns, 'start' | 'gap' | 'showAround'>
  content: RefObject<HTMLElement | null>
  leaveEnd: () => void
}

/** Marks the searched text in the shown turns, and goes from one place to the next. */
export function useTranscriptSearch(options: TranscriptSearchOptions) {
  const { sessionId, turns, content } = options
  const { start, gap, showAround } = options.shown
  const { isActive, query: typed } = useAtomValue(sessionSearchAtom)
  // Typing does not wait for the chats that mark what is searched.
  const query = useDeferredValue(isActive ? typed.trim() : '')
  const { isFocusedPanel, chatDisplayRef } = useAppShellContext()
  const setMatchInfo = useSetAtom(chatMatchInfoAtom)
  const matches = useMemo(() => findSearchMatches(turns, query), [turns, query])
  const isHighlighting = query !== ''
  const [chosen, setChosen] = useState<{ query: string; matchId?: string }>({ query })
  const held = chosen.query === query ? matches.findIndex(({ matchId }) => matchId === chosen.matchId) : -1
  // A new search begins at the last place, which is the nearest to what is shown.
  const index = held < 0 ? matches.length - 1 : held
  const current = matches[index]
  // It stays there, also when earlier messages are loaded, or an answer that is still written brings more places.
  if (current && held < 0) setChosen({ query, matchId: current.matchId })

  const go = (by: number) => {
    const next = matches.at((index + by) % matches.length)
    if (next) setChosen({ query, matchId: next.matchId })
  }
  useImperativeHandle(isFocusedPanel === false ? undefined : chatDisplayRef, () => ({
    goToNextMatch: () => go(1),
    goToPrevMatch: () => go(-1),
    matchCount: matches.length,
    currentMatchIndex: index,
    isHighlighting,
  }))
  const count = matches.length
  useEffect(() => {
    // Of several panels, the list tells of the one that is marked in it.
    if (isFocusedPanel !== false) setMatchInfo({ sessionId, count, index, isHighlighting })
  }, [isFocusedPanel, setMatchInfo, sessionId, count, index, isHighlighting])

  const shownMatch = useRef<string>(undefined)
  const isToBeSeen = useRef(false)
  const target = current && `${query} ${current.matchId}`
  useEffect(() => {
    if (!target || target === shownMatch.current) return
    if (current.turnIndex < start || isInGap(gap, current.turnIndex)) {
      options.leaveEnd()
      return showAround(current.turnIndex)
    }
    shownMatch.current = target
    isToBeSeen.current = true
    const element = findTurnElement(content.current, current.turnId)
    const place = element?.getBoundingClientRect()
    if (place && (place.top < EDGE || place.bottom > window.innerHeight - EDGE)) {
      options.leaveEnd()
      element?.scrollIntoView({ block: 'center', behavior: 'instant' })
    }
  })

  const turnIds = useMemo(() => new Set(matches.map(({ turnId }) => turnId)), [matches])
  const { turnId: currentTurnId, matchIndexInTurn = 0 } = current ?? {}
  useEffect(() => {
    if (turnIds.size === 0) return
    let stopPainting = () => {}
    const frame = requestAnimationFrame(() => {
      const ranges = findRanges(content.current!, turnIds, query)
      const inTurn = ranges.get(currentTurnId ?? '') ?? []
      const active = inTurn.slice(matchIndexInTurn).slice(0, 1)
      if (isToBeSeen.current && active[0]) showRange(content.current!, active[0])
      isToBeSeen.current = false
      const stops = [
        paintRanges('search-passive', [...ranges.values()].flat()),
        paintRanges('search-active', active),
      ]
      stopPainting = () => stops.forEach((stop) => stop())
    })
    return () => {
      cancelAnimationFrame(frame)
      stopPainting()
    }
  }, [turnIds, query, start, gap?.from, gap?.to, content, currentTurnId, matchIndexInTurn])

  return { matchingTurnIds: turnIds, currentTurnId }
}

/** An answer may be far longer than the window: its middle says nothing of the place that was found. */
function showRange(viewport: HTMLElement, range: Range): void {
  const view = viewport.getBoundingClientRect()
  const place = range.getBoundingClientRect()
  const element = range.startContainer.parentElement!
  if (place.top > view.top + EDGE / 2 && place.bottom < view.bottom - EDGE / 2) return
  element.scrollIntoView({ block: 'center', behavior: 'instant' })
  // A long block of code is one element.
  if (element.offsetHeight < view.height) return
  viewport.scrollTop += range.getBoundingClientRect().top - (view.top + view.bottom) / 2
}

function findRanges(content: HTMLElement, turnIds: ReadonlySet<string>, query: string): Map<string, Range[]> {
  const found = new Map<string, Range[]>()
  let left = MAX_HIGHLIGHT_RANGES
  for (const container of content.querySelectorAll<HTMLElement>('[data-turn]')) {
    const key = container.dataset.turn!
    if (!turnIds.has(key)) continue
    const text = readElementText(container.querySelector('[data-search-root="response"]') ?? container)
    const ranges: Range[] = []
    for (const { start, end } of findPlaces(text.text, query)) {
      const range = rangeOf(text, start, end)
      if (range) ranges.push(range)
      if (--left === 0) return found.set(key, ranges)
    }
    found.set(key, ranges)
  }
  return found
}
