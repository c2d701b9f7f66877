import type { ActivityItem } from '@lumet/ui/chat/turn-types'
import { useEffect, useState } from 'react'

const STEP_MS = 1000
const BEFORE_ANSWER_MS = 300

interface Run {
  of: ActivityItem[]
  /** Each gets its time when the run begins. */
  steps: ActivityItem[]
  isDone: boolean
}

/** Plays a turn's steps one after the other, each for one to two seconds. Another list ends the run. */
export function usePlayback(activities: ActivityItem[]) {
  const [held, setRun] = useState<Run>()
  const run = held?.of === activities ? held : undefined
  const isPlaying = run !== undefined && !run.isDone
  useEffect(() => {
    if (!isPlaying) return
    let timer: ReturnType<typeof setTimeout>
    const show = (count: number) => {
      const steps = activities
        .slice(0, count + 1)
        .map((step, i): ActivityItem => ({ ...step, status: i === count ? 'running' : 'completed' }))
      setRun({ of: activities, steps, isDone: false })
      timer =
        count < activities.length
          ? setTimeout(() => show(count + 1), STEP_MS * (1 + Math.random()))
          : setTimeout(() => setRun({ of: activities, steps, isDone: true }), BEFORE_ANSWER_MS)
    }
    show(0)
    return () => clearTimeout(timer)
  }, [isPlaying, activities])
  return {
    steps: run?.steps,
    isPlaying,
    /** An empty turn is over before anything is seen of it. */
    hasStarted: run !== undefined && (isPlaying || run.steps.length > 0),
    play: () => setRun({ of: activities, steps: [], isDone: false }),
    reset: () => setRun(undefined),
  }
}
