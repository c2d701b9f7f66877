import { useEffect, useReducer } from 'react'
import { serverNow } from '../lib/server-clock'
import type { ResponseContent } from './turn-types'

const WAIT_MS = 700
const SURE_LENGTH = 160

/**
 * Whether an answer that has just begun is shown yet. Until its end nothing tells an answer from a remark
 * between two steps; most remarks are over before this time and so never jump from one place to the other.
 */
export function useStartsToShow(response: ResponseContent | undefined): boolean {
  const [, drawAgain] = useReducer((count: number) => count + 1, 0)
  const { isStreaming, text = '', streamStartTime = 0 } = response ?? {}
  const wait = streamStartTime + WAIT_MS - serverNow()
  const isHeldBack = isStreaming === true && text.length < SURE_LENGTH && wait > 0 && wait <= WAIT_MS
  useEffect(() => {
    if (!isHeldBack) return
    const timer = setTimeout(drawAgain, WAIT_MS)
    return () => clearTimeout(timer)
  }, [isHeldBack])
  return text.trim() !== '' && !isHeldBack
}
