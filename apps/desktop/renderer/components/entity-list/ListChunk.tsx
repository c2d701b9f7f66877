import { watchNearness } from '@lumet/ui/lib/watch-nearness'
import { useEffect, useRef, useState, type ReactNode } from 'react'

export interface ListChunkProps {
  /** Until it has been measured. */
  estimatedHeight: number
  /** Drawn wherever it stands. */
  isKept: boolean
  children: () => ReactNode
}

/** A piece of a long list. Far out of view only its height is left. */
export function ListChunk({ estimatedHeight, isKept, children }: ListChunkProps) {
  const ref = useRef<HTMLDivElement>(null)
  const [{ isNear, height }, setPlace] = useState({ isNear: false, height: estimatedHeight })
  useEffect(
    () =>
      watchNearness(ref.current!, ({ isIntersecting, boundingClientRect }) =>
        setPlace((last) => ({
          isNear: isIntersecting,
          height: last.isNear && !isIntersecting ? boundingClientRect.height : last.height,
        })),
      ),
    [],
  )
  const isDrawn = isNear || isKept
  return (
    <div ref={ref} role="presentation" style={isDrawn ? undefined : { height }}>
      {isDrawn && children()}
    </div>
  )
}

export function toChunks<T>(items: readonly T[], size: number): T[][] {
  const count = Math.ceil(items.length / size)
  return Array.from({ length: count }, (_, place) => items.slice(place * size, (place + 1) * size))
}
