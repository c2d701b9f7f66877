/*
 * Turns the client's events into one promise: it completes on authentication and rejects on an
 * error, a kick by the server, a timeout or `cancel`. Whichever comes first decides, since a
 * settled promise ignores the rest.
 */
import type { WSClient } from '@wecom/aibot-node-sdk'
import { formatDisconnectReason, formatSdkError } from './sdk-errors'

const AUTHENTICATION_TIMEOUT_MS = 30_000

export interface AuthenticationWait {
  /** Completes when the platform has accepted the bot. */
  done: Promise<void>
  cancel(error: Error): void
}

export function waitForAuthentication(client: WSClient): AuthenticationWait {
  const { promise: done, resolve, reject } = withResolvers()
  const fail = (text: string) => reject(new Error(text))
  const onError = (error: unknown) => fail(`WeCom authentication failed: ${formatSdkError(error)}`)
  const onKick = (reason: unknown) =>
    fail(`WeCom authentication interrupted by server kick: ${formatDisconnectReason(reason)}`)
  const timer = setTimeout(() => fail('WeCom authentication timed out.'), AUTHENTICATION_TIMEOUT_MS)
  timer.unref()
  client.once('authenticated', resolve)
  client.once('error', onError)
  client.once('event.disconnected_event', onKick)
  // `once` removes only the listener that fired; the others would stay on the client and pile up
  // if it were waited for again.
  const stop = () => {
    clearTimeout(timer)
    client.off('authenticated', resolve)
    client.off('error', onError)
    client.off('event.disconnected_event', onKick)
  }
  // Handling both outcomes keeps this side chain from rejecting unhandled; the caller still has to
  // handle `done`.
  done.then(stop, stop)
  return { done, cancel: reject }
}

function withResolvers() {
  let resolve!: () => void
  let reject!: (error: Error) => void
  const promise = new Promise<void>((onResolve, onReject) => {
    resolve = onResolve
    reject = onReject
  })
  return { promise, resolve, reject }
}
