import { useEffect, useState } from 'react'

/** In milliseconds, but for the signs that come at once. */
const SPEEDS = {
  slow: { charsPerTick: 1, baseInterval: 20, punctuationDelay: 300 },
  normal: { charsPerTick: 2, baseInterval: 10, punctuationDelay: 150 },
  fast: { charsPerTick: 4, baseInterval: 5, punctuationDelay: 50 },
}
const START_DELAY = 100
const PUNCTUATION = '.!?,;:\n'

export type SimulationSpeed = keyof typeof SPEEDS

/** Gives out a text as a model would write it. Another text or speed begins anew. */
export function useStreamingSimulation(text: string, speed: SimulationSpeed = 'normal') {
  const run = `${speed} ${text}`
  const [state, setState] = useState({ run, position: 0, isComplete: false })
  useEffect(() => {
    const { charsPerTick, baseInterval, punctuationDelay } = SPEEDS[speed]
    let position = 0
    let timer = setTimeout(tick, START_DELAY)
    function tick() {
      if (position >= text.length) return setState({ run, position, isComplete: true })
      const isPause = PUNCTUATION.includes(text[position]!)
      position = Math.min(position + charsPerTick, text.length)
      setState({ run, position, isComplete: false })
      timer = setTimeout(tick, isPause ? punctuationDelay : baseInterval)
    }
    return () => clearTimeout(timer)
  }, [run, text, speed])
  // Until the new run has begun, the state is still that of the one before.
  const { position, isComplete } = state.run === run ? state : { position: 0, isComplete: false }
  return { streamedText: text.slice(0, position), isComplete }
}
