import { useEffect, useEffectEvent } from 'react'

/** What could not be read while the line was cut is read again once it is back. */
export function useRetryOnReconnect(isFailed: boolean, retry: () => void): void {
  const tryAgain = useEffectEvent(retry)
  useEffect(() => (isFailed ? window.desktopApi.onReconnected(() => tryAgain()) : undefined), [isFailed])
}
