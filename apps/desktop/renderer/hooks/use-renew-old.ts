import { useEffect, useEffectEvent } from 'react'

const OLD_MS = 3_600_000

/** Whoever comes back to the window would take it for newer than it is. */
export const isOld = (readAt: number): boolean => Date.now() - readAt > OLD_MS

/** Reads again what a window still shows of yesterday, as soon as somebody comes back to it. */
export function useRenewOld(readAt: number | undefined, renew: () => void): void {
  const renewOld = useEffectEvent(() => {
    if (readAt !== undefined && isOld(readAt)) renew()
  })
  useEffect(() => {
    const onFocus = () => renewOld()
    window.addEventListener('focus', onFocus)
    return () => window.removeEventListener('focus', onFocus)
  }, [])
}
