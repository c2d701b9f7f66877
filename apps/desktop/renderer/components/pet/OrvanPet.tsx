import { cn } from '@lumet/ui/lib/cn'
import { useEffect, useRef } from 'react'
import {
  backgroundPositionFor,
  buildSequence,
  PET_BACKGROUND_SIZE,
  PET_CELL_HEIGHT,
  PET_CELL_WIDTH,
  type PetState,
} from '@/lib/pet/animation'

export interface OrvanPetProps {
  spritesheetUrl: string
  state?: PetState
  /** Its height. */
  size?: number
  /** Shows the first picture only. */
  staticFrame?: boolean
  className?: string
}

/** Draws a pet. A frame changes nothing but one style, and nothing is drawn anew by React. */
export function OrvanPet({
  spritesheetUrl,
  state = 'idle',
  size = 72,
  staticFrame = false,
  className,
}: OrvanPetProps) {
  const ref = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const element = ref.current!
    // The pet's own window goes on while the one that draws it is hidden, and its timers with it.
    const view = element.ownerDocument.defaultView!
    const calm = view.matchMedia('(prefers-reduced-motion: reduce)')
    let timer = 0
    const play = () => {
      view.clearTimeout(timer)
      const { frames, loopStartIndex } = buildSequence(state, staticFrame || calm.matches)
      const show = (index: number) => {
        const frame = frames[index]!
        element.style.backgroundPosition = backgroundPositionFor(frame)
        const next = index + 1 < frames.length ? index + 1 : loopStartIndex
        if (next !== undefined) timer = view.setTimeout(() => show(next), frame.durationMs)
      }
      show(0)
    }
    play()
    calm.addEventListener('change', play)
    return () => {
      view.clearTimeout(timer)
      calm.removeEventListener('change', play)
    }
  }, [state, staticFrame, spritesheetUrl])
  return (
    <div
      ref={ref}
      aria-hidden
      data-pet-state={state}
      className={cn('shrink-0 bg-no-repeat select-none', className)}
      style={{
        backgroundImage: `url("${spritesheetUrl}")`,
        backgroundSize: PET_BACKGROUND_SIZE,
        width: Math.round((size * PET_CELL_WIDTH) / PET_CELL_HEIGHT),
        height: size,
      }}
    />
  )
}
