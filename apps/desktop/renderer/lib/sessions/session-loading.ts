import type { TransportConnectionState } from '@lumet/shared/protocol/connection-state'

/** The fields of a session, or of its list record, that tell of messages. */
export interface SessionContentHint {
  name?: string
  preview?: string
  lastFinalMessageId?: string
  messageCount?: number | null
}

/** A title counts too: right after its start, a session's record may still say that it has no messages. */
export function hasSessionContentHint(record: SessionContentHint | null | undefined): boolean {
  if (!record) return false
  const { name, preview, lastFinalMessageId, messageCount } = record
  return !!name || !!preview || !!lastFinalMessageId || (messageCount ?? 0) > 0
}

/** Whether a chat shows that it loads, instead of the composer of an empty chat. Shown messages always stay. */
export function shouldShowForegroundMessageLoading(
  messagesLoaded: boolean,
  visibleMessageCount: number | undefined,
  expectedMessageCount?: number | null,
  hasContentHint = false,
): boolean {
  if (visibleMessageCount) return false
  if (expectedMessageCount === 0 && (messagesLoaded || !hasContentHint)) return false
  return !messagesLoaded || hasContentHint
}

/** An outage of a remote server has its own sign: what is shown stays. */
export function shouldTreatSessionLoadFailureAsTransportFallback(
  state: TransportConnectionState | null | undefined,
): boolean {
  if (state?.mode !== 'remote') return false
  if (state.lastError && ['auth', 'network', 'timeout'].includes(state.lastError.kind)) return true
  return ['connecting', 'reconnecting', 'failed', 'disconnected'].includes(state.status)
}

export function formatSessionLoadFailure(error: unknown): string {
  const text = error instanceof Error ? error.message : error
  return typeof text === 'string' && text.trim() ? text : 'Unknown error'
}
