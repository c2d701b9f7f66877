import { useCallback, useLayoutEffect, useRef, type RefObject } from 'react'

export interface UseAutoGrowOptions {
  /** In pixels, as the next one. */
  minHeight?: number
  maxHeight?: number
}

/** Keeps a text area as high as its text. Call `adjustHeight` whenever the text has changed. */
export function useAutoGrow({ minHeight = 72, maxHeight }: UseAutoGrowOptions = {}): {
  ref: RefObject<HTMLTextAreaElement | null>
  adjustHeight: () => void
} {
  const ref = useRef<HTMLTextAreaElement>(null)
  const adjustHeight = useCallback(() => {
    const area = ref.current
    if (!area) return
    // Only then does it measure a text that became shorter.
    area.style.height = 'auto'
    const height = Math.max(area.scrollHeight, minHeight)
    area.style.height = `${maxHeight ? Math.min(height, maxHeight) : height}px`
  }, [minHeight, maxHeight])
  useLayoutEffect(adjustHeight, [adjustHeight])
  return { ref, adjustHeight }
}
