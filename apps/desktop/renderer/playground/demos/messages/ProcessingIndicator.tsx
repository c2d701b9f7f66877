import { AnimatePresence, motion } from 'motion/react'
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { PROCESSING_MESSAGE_KEYS, pickPhrase } from '@/components/chat/processing-phrases'
import { SpinnerSlot } from './status-lines'

export interface ProcessingIndicatorProps {
  /** How long a phrase stays, in milliseconds. */
  cycleMs?: number
  /** Whether the seconds go on. */
  counting?: boolean
  /** The seconds at first. */
  elapsed?: number
}

const GLIDE = { duration: 0.25, ease: [0.16, 1, 0.3, 1] } as const

/** A line whose phrases glide into each other, with the seconds right behind them. */
export function ProcessingIndicator(props: ProcessingIndicatorProps) {
  const { cycleMs = 10_000, counting = true, elapsed = 0 } = props
  const { t } = useTranslation()
  const [seconds, setSeconds] = useState(elapsed)
  const [start] = useState(Date.now)
  const [phrase, setPhrase] = useState(() => pickPhrase())
  const text = t(PROCESSING_MESSAGE_KEYS[phrase]!)

  useEffect(() => {
    if (!counting) return
    const timer = setInterval(() => setSeconds(Math.floor((Date.now() - start) / 1000)), 1000)
    return () => clearInterval(timer)
  }, [counting, start])
  useEffect(() => {
    // A field in which a number is still being typed may hold any.
    const timer = setInterval(() => setPhrase(pickPhrase), Math.max(100, cycleMs))
    return () => clearInterval(timer)
  }, [cycleMs])

  const measured = useRef<HTMLSpanElement>(null)
  const [width, setWidth] = useState<number>()
  useLayoutEffect(() => {
    // Also once its typeface is there.
    const observer = new ResizeObserver(([entry]) => setWidth(entry!.borderBoxSize[0]!.inlineSize))
    observer.observe(measured.current!)
    return () => observer.disconnect()
  }, [])

  return (
    <div role="status" className="flex items-center gap-2 text-sm whitespace-nowrap text-muted-foreground">
      <SpinnerSlot />
      <motion.span
        className="relative block h-5 leading-5"
        initial={false}
        animate={{ width }}
        transition={GLIDE}
      >
        <span ref={measured} aria-hidden className="invisible absolute">
          {text}
        </span>
        <AnimatePresence initial={false}>
          <motion.span
            key={text}
            className="absolute left-0"
            initial={{ opacity: 0 }}
            animate={{ opacity: 1 }}
            exit={{ opacity: 0 }}
            transition={GLIDE}
          >
            {text}
          </motion.span>
        </AnimatePresence>
      </motion.span>
      {seconds >= 1 && <span className="text-faint-foreground tabular-nums">{seconds}s</span>}
    </div>
  )
}
