/*
 * Turns a short description of a sign-in request into a full session message, and provides a
 * handler that logs the reply to such a request. The options use plain names, which
 * createAuthMessage maps to the auth fields of the message.
 */
import type { CredentialResponse } from '@lumet/shared/protocol/session-requests'
import type { Message } from '@lumet/shared/sessions/message-types'

export interface AuthMessageOptions {
  type: 'credential' | 'oauth' | 'oauth-google' | 'oauth-slack' | 'oauth-microsoft'
  status: 'pending' | 'completed' | 'cancelled' | 'failed'
  sourceSlug: string
  sourceName: string
  /**
   * These two types are taken from Message, so they follow it when it changes.
   */
  mode?: Message['authCredentialMode']
  labels?: Message['authLabels']
  description?: string
  hint?: string
  error?: string
  email?: string
}

/** A source's wish to be signed in to. */
export function createAuthMessage(options: AuthMessageOptions): Message {
  const { type, status, sourceSlug, sourceName, mode, labels, description, hint, error, email } = options
  const now = Date.now()
  // Only the message id contains the time: the slug github at time 1000 gives auth-github-1000,
  // while the request id is req-github for every message of that source. Options that were left
  // out stay undefined.
  return {
    id: `auth-${sourceSlug}-${now}`,
    role: 'auth-request',
    content: `Authentication required for ${sourceName}`,
    timestamp: now,
    authRequestId: `req-${sourceSlug}`,
    authRequestType: type,
    authSourceSlug: sourceSlug,
    authSourceName: sourceName,
    authStatus: status,
    authCredentialMode: mode,
    authLabels: labels,
    authDescription: description,
    authHint: hint,
    authError: error,
    authEmail: email,
  }
}

/** Never says what was typed. */
export async function logCredentialResponse(
  sessionId: string,
  requestId: string,
  { type, cancelled }: CredentialResponse & { type?: string },
): Promise<boolean> {
  console.log('Credential response:', sessionId, requestId, type, cancelled)
  // Resolves to true for any reply, a cancelled one included.
  return true
}
