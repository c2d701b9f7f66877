/*
 * Turns changes of the connection state into a readable line with a level. That line goes to the
 * console and, together with the details of the state, to the main process. States for which
 * `describeStatus` returns nothing are dropped in both places.
 */
import type { TransportConnectionState } from '@lumet/shared/protocol/connection-state'
import type { TransportClient } from '../transport/transport-client'
import type { MainProcess } from './main-process'
import type { TransportStatusReport } from './main-requests'

/** Tells the console and the app's log what becomes of the window's connection to another machine. */
export function reportTransportStatus(client: TransportClient, main: MainProcess): void {
  client.onConnectionStateChanged((state) => {
    const line = describeStatus(state)
    if (!line) return
    console[line.level](line.message)
    const { status, attempt, nextRetryInMs, lastError: error, lastClose: close, url } = state
    main.tell('transport:status', { ...line, status, attempt, nextRetryInMs, error, close, url })
  })
}

function describeStatus(
  state: TransportConnectionState,
): Pick<TransportStatusReport, 'level' | 'message'> | undefined {
  const { mode, status, url, attempt, nextRetryInMs } = state
  // Only connections in remote mode are reported.
  if (mode !== 'remote') return undefined
  switch (status) {
    case 'connected':
      return { level: 'info', message: `[transport] connected to ${url}` }
    case 'reconnecting': {
      // Compared with undefined and not by truth, so a delay of 0 still reads ` retry in 0ms`.
      const retry = nextRetryInMs === undefined ? '' : ` retry in ${nextRetryInMs}ms`
      const message = `[transport] reconnecting (attempt ${attempt})${retry} — ${formatTransportReason(state)}`
      return { level: 'warn', message }
    }
    case 'failed':
    case 'disconnected':
      return { level: 'error', message: `[transport] ${status} — ${formatTransportReason(state)}` }
    // Other statuses are passing ones for this report and give no line.
    default:
      return undefined
  }
}

/**
 * An error takes precedence over a close, and missing parts are left out: a close with code 1006
 * and no reason gives `close 1006`, with the reason `gone` it gives `close 1006 (gone)`.
 */
export function formatTransportReason({
  lastError,
  lastClose,
}: Pick<TransportConnectionState, 'lastError' | 'lastClose'>): string {
  if (lastError) {
    const { kind, code, message } = lastError
    return `${kind}${code ? ` [${code}]` : ''}: ${message}`
  }
  if (lastClose?.code !== undefined) {
    return `close ${lastClose.code}${lastClose.reason ? ` (${lastClose.reason})` : ''}`
  }
  return 'no additional details'
}
