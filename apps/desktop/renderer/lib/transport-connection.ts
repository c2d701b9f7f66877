/*
 * Waits for the workspace connection to be there and puts a failed one into words. The current
 * state is asked for first; if it is not connected, a listener and a timer compete, and whichever
 * settles the promise first decides the outcome.
 */
import type { TransportConnectionState } from '@lumet/shared/protocol/connection-state'
import type { DesktopApi } from '../../transport/desktop-api'

const DEFAULT_TIMEOUT_MS = 12_000

type ConnectionApi = Pick<DesktopApi, 'getTransportConnectionState' | 'onTransportConnectionStateChanged'>

/** Fails as soon as the connection does, or after a while. */
export async function waitForTransportConnected(
  api: ConnectionApi,
  { timeoutMs = DEFAULT_TIMEOUT_MS }: { timeoutMs?: number } = {},
): Promise<TransportConnectionState> {
  const current = await api.getTransportConnectionState()
  if (current.status === 'connected') return current
  const { promise, resolve, reject } = withResolvers<TransportConnectionState>()
  const timer = setTimeout(
    () => reject(new Error(`Timed out waiting for workspace connection after ${timeoutMs}ms`)),
    timeoutMs,
  )
  // States other than these two leave the promise pending until a later change or the timeout.
  const unsubscribe = api.onTransportConnectionStateChanged((state) => {
    if (state.status === 'connected') resolve(state)
    if (state.status === 'failed') reject(new Error(formatTransportFailure(state)))
  })
  // Runs on success and failure alike, so neither the timer nor the listener outlives the wait.
  return promise.finally(() => {
    clearTimeout(timer)
    unsubscribe()
  })
}

/**
 * A promise runs its executor at once, so both functions are assigned before they are returned.
 */
function withResolvers<Value>() {
  let resolve!: (value: Value) => void
  let reject!: (error: Error) => void
  const promise = new Promise<Value>((onResolve, onReject) => {
    resolve = onResolve
    reject = onReject
  })
  return { promise, resolve, reject }
}

/**
 * The error's message comes first, then the close code: 1006 with the reason "gone" gives
 * "Connection closed (1006) (gone)".
 */
export function formatTransportFailure({ lastError, lastClose }: TransportConnectionState): string {
  if (lastError?.message) return lastError.message
  if (lastClose?.code === undefined) return 'Connection failed'
  return `Connection closed (${lastClose.code})${lastClose.reason ? ` (${lastClose.reason})` : ''}`
}
