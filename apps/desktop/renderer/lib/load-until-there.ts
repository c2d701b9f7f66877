const FIRST_PAUSE = 1000
const LONGEST_PAUSE = 30_000

/** Asks again until there is an answer: a file may be locked for a moment. Gives the undo. */
export function loadUntilThere<Value>(
  load: () => Promise<Value>,
  take: (value: Value) => void,
  pause = FIRST_PAUSE,
): () => void {
  let end = () => {}
  let isWanted = true
  load().then(
    (value) => isWanted && take(value),
    (error: unknown) => {
      if (!isWanted) return
      console.error('Failed to load, asking again:', error)
      const timer = setTimeout(() => {
        end = loadUntilThere(load, take, Math.min(pause * 2, LONGEST_PAUSE))
      }, pause)
      end = () => clearTimeout(timer)
    },
  )
  return () => {
    isWanted = false
    end()
  }
}
