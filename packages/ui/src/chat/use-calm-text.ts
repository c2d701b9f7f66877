import { useEffect, useRef, useState } from 'react'

/** Often enough to look fluent; each drawing of a long answer keeps the page from its keys. */
const DRAWING_INTERVAL_MS = 150
/** Whoever types looks at their own words. */
const INTERVAL_WHILE_TYPING_MS = 600

let lastKeyAt = -Infinity
if (typeof window !== 'undefined') {
  window.addEventListener('keydown', ({ timeStamp }) => (lastKeyAt = timeStamp), true)
}

/** A text that is being written, at most a few times a second; at its end all of it at once. */
export function useCalmText(text: string, isStreaming: boolean): string {
  const [shown, setShown] = useState(text)
  const latest = useRef(text)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => {
    latest.current = text
    if (!isStreaming || text === shown || timer.current !== undefined) return
    const isTyping = performance.now() - lastKeyAt < INTERVAL_WHILE_TYPING_MS
    const draw = () => {
      timer.current = undefined
      setShown(latest.current)
    }
    timer.current = setTimeout(draw, isTyping ? INTERVAL_WHILE_TYPING_MS : DRAWING_INTERVAL_MS)
  }, [text, shown, isStreaming])
  useEffect(() => () => clearTimeout(timer.current), [])
  return isStreaming ? shown : text
}
