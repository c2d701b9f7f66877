/*
 * Decides whether the banner for a remote server appears, and what it says. The status picks
 * title, tone and the offer to retry, while the last error, or else the last close, gives the
 * reason. Texts are translated at each call, so the result should be made anew when the language
 * changes.
 */
import { i18n } from '@lumet/shared/i18n/setup'
import type { TransportConnectionState } from '@lumet/shared/protocol/connection-state'

export interface TransportBannerCopy {
  title: string
  description: string
  showRetry: boolean
  tone: 'warning' | 'error' | 'info'
}

/** Only a server on another machine can be out of reach. */
export function shouldShowTransportConnectionBanner(state: TransportConnectionState | null): boolean {
  // Without a state the mode is undefined and the answer false, so null needs no check of its own.
  return state?.mode === 'remote' && state.status !== 'connected' && state.status !== 'idle'
}

/** A token that the app keeps is replaced here; any other one where the variable is set. */
export function getTransportBannerCopy(
  state: TransportConnectionState,
  isTokenKept = false,
): TransportBannerCopy {
  const { status, url, attempt, nextRetryInMs } = state
  // Only a token kept by the app gets this wording; otherwise getFailureReason explains the
  // refusal.
  const isRefused = isTokenKept && state.lastError?.kind === 'auth'
  const reason = isRefused ? i18n.t('transport.tokenRefused') : getFailureReason(state)
  // Retrying is offered unless a caller says no, as "connecting" does, where an attempt is already
  // under way.
  const say = (key: string, description: string, tone: TransportBannerCopy['tone'], showRetry = true) => ({
    title: i18n.t(`transport.${key}`),
    description,
    showRetry,
    tone,
  })
  switch (status) {
    case 'connecting':
      return say(status, i18n.t('transport.connectingDesc', { url }), 'info', false)
    case 'reconnecting': {
      // Rounded up: 2300 ms are announced as 3 seconds, and the last half second as 1 and not 0.
      const retry =
        nextRetryInMs === undefined
          ? i18n.t('transport.retrying')
          : i18n.t('transport.retryIn', { seconds: Math.ceil(nextRetryInMs / 1000) })
      return say(status, i18n.t('transport.reconnectingDesc', { reason, retry, attempt }), 'warning')
    }
    case 'failed':
      return say(status, reason, 'error')
    case 'disconnected':
      return say(status, reason, 'warning')
    default:
      return say('defaultStatus', reason, 'info')
  }
}

function getFailureReason({ lastError, lastClose, url }: TransportConnectionState): string {
  switch (lastError?.kind) {
    // No error is known, so the close event below has to explain it.
    case undefined:
      break
    case 'auth':
      return i18n.t('transport.authFailed')
    case 'protocol':
      return i18n.t('transport.protocolMismatch')
    case 'timeout':
      return i18n.t('transport.timeout', { url })
    case 'network':
      // A browser doesn't say whether it was the certificate.
      return i18n.t(url.startsWith('wss:') ? 'transport.secureNetworkError' : 'transport.networkError', {
        url,
      })
    default:
      // A shutdown has its own text. For other errors the reason given with the close goes before
      // the error's message, and the code then leaves the switch for the lines below.
      if (lastError!.code === 'SERVER_SHUTDOWN') return i18n.t('transport.serverStopped')
      // A server that is full, for instance, says so only as it closes.
      if (!lastClose?.reason) return lastError!.message
  }
  // Also reached with a reason but no code, which then isn't shown.
  if (lastClose?.code === undefined) return i18n.t('transport.waitingForConnection')
  const { code, reason } = lastClose
  return i18n.t('transport.wsClosedWithCode', {
    code,
    reason: reason ? i18n.t('transport.wsClosedReason', { reason }) : '',
  })
}
