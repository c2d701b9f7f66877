import { useStableCallbacks } from '@lumet/ui/lib/use-stable-callbacks'
import { useLayoutEffect, type RefObject } from 'react'

/** The toolbar's, when it is all that is left of the composer. */
const COMPACT_PROCESSING_HEIGHT = 44

/** Tells the owner of the composer's height; at once when the text field goes. */
export function useHeightReports(
  areaRef: RefObject<HTMLElement | null>,
  onHeightChange: ((height: number) => void) | undefined,
  hasField: boolean,
): void {
  const stable = useStableCallbacks({ onHeightChange })
  useLayoutEffect(() => {
    const area = areaRef.current
    if (!area || !stable.onHeightChange) return undefined
    const observer = new ResizeObserver(() => stable.onHeightChange?.(area.offsetHeight))
    observer.observe(area)
    return () => observer.disconnect()
  }, [areaRef, stable])
  useLayoutEffect(() => {
    if (!hasField) stable.onHeightChange?.(COMPACT_PROCESSING_HEIGHT)
  }, [hasField, stable])
}
