/*
 * Tells in a single line what the agent is doing: a text that fades over when it changes, and
 * beside it the time that has passed. The text is a waiting note, a given status or a phrase that
 * changes every ten seconds. The time has a component and a timer of its own, so its ticks redraw
 * only the counter.
 */
import { Spinner } from '@lumet/ui/controls/Spinner'
import { CirclePause } from 'lucide-react'
import { AnimatePresence, motion } from 'motion/react'
import { memo, useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { serverNow } from '@lumet/ui/lib/server-clock'
import { PROCESSING_MESSAGE_KEYS, formatElapsed, pickPhrase } from './processing-phrases'

const PHRASE_MS = 10_000

export interface ProcessingIndicatorProps {
  /** Without it the time counts from now. */
  startTime?: number
  statusMessage?: string
  /** Nothing goes on until the user has answered. */
  isWaiting?: boolean
}

/** The line below a conversation that says that the agent is at work, and for how long. */
export const ProcessingIndicator = memo(function ProcessingIndicator({
  startTime,
  statusMessage,
  isWaiting = false,
}: ProcessingIndicatorProps) {
  const { t } = useTranslation()
  const [phrase, setPhrase] = useState(() => pickPhrase())
  useEffect(() => {
    // A phrase that isn't shown needs no timer. The last one stays in state and is shown again
    // afterwards.
    if (statusMessage || isWaiting) return
    // Passed as an updater, pickPhrase receives the phrase shown now; the first call above gets
    // none.
    const timer = setInterval(() => setPhrase(pickPhrase), PHRASE_MS)
    return () => clearInterval(timer)
  }, [statusMessage, isWaiting])
  // Waiting wins over a status, and an empty status falls back to the phrase. The text is also the
  // key of the span below, so only a changed text starts the fade.
  const text = isWaiting ? t('chat.waitsForYou') : statusMessage || t(PROCESSING_MESSAGE_KEYS[phrase]!)
  return (
    <div role="status" className="flex h-7 items-center gap-2 px-2 text-sm text-muted-foreground select-none">
      {isWaiting ? <CirclePause className="size-3.5" /> : <Spinner className="size-3.5" />}
      <AnimatePresence mode="wait" initial={false}>
        <motion.span
          key={text}
          initial={{ opacity: 0 }}
          animate={{ opacity: 1 }}
          exit={{ opacity: 0 }}
          transition={{ duration: 0.4, ease: 'easeInOut' }}
          className="truncate"
        >
          {text}
        </motion.span>
      </AnimatePresence>
      {!isWaiting && <ElapsedTime key={startTime} startTime={startTime} />}
    </div>
  )
})

function ElapsedTime({ startTime }: { startTime?: number }) {
  // Held in state, or without a startTime the start would move along with each tick. A new
  // startTime takes effect through the key, which mounts this anew.
  const [start] = useState(startTime ?? serverNow())
  const [now, setNow] = useState(serverNow)
  useEffect(() => {
    const timer = setInterval(() => setNow(serverNow()), 1000)
    return () => clearInterval(timer)
  }, [])
  // 12,700 ms give 12. Below one second, also where the start lies ahead of the clock, nothing is
  // shown.
  const seconds = Math.floor((now - start) / 1000)
  if (seconds < 1) return null
  return (
    <span aria-hidden className="text-xs text-faint-foreground tabular-nums">
      {formatElapsed(seconds)}
    </span>
  )
}
