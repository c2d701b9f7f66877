import type { TransportConnectionState } from '@lumet/shared/protocol/connection-state'
import { useEffect, useState } from 'react'

/** A reconnect goes through several states in a moment; only one that lasts is shown. */
const DEBOUNCE_MS = 300

export function useTransportConnectionState(): TransportConnectionState | null {
  const [shown, setShown] = useState<TransportConnectionState | null>(null)
  useEffect(() => {
    const api = window.desktopApi
    // A page without a server behind it has no connection.
    if (!api.onTransportConnectionStateChanged) return
    let isMounted = true
    let timer: ReturnType<typeof setTimeout> | undefined
    const show = (state: TransportConnectionState) => isMounted && setShown(state)
    api.getTransportConnectionState().then(show, () => {})
    const unsubscribe = api.onTransportConnectionStateChanged((state) => {
      clearTimeout(timer)
      if (state.status === 'connected') show(state)
      else timer = setTimeout(show, DEBOUNCE_MS, state)
    })
    return () => {
      isMounted = false
      clearTimeout(timer)
      unsubscribe()
    }
  }, [])
  return shown
}
