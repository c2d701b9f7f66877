/*
 * Takes the user's answer to a pending auth request, saves the credential and tells the session
 * and its agent how it went. A typed answer is first turned into a result, with failures included
 * as data, and then goes through the same completion as a sign-in that ended elsewhere. The status
 * on the request's message decides whether an answer or result still counts, and authAnswers
 * covers the time in which an answer is taken but that status hasn't changed yet. Both entry
 * points load the session's messages before they look for the request.
 */
import type { CredentialResponse } from '@lumet/shared/protocol/session-requests'
import type { Message } from '@lumet/shared/sessions/message-types'
import { keepHeaderNames } from '@lumet/shared/sources/save-source'
import { getSourcesBySlugs } from '@lumet/shared/sources/source-lookup'
import { connectSources } from '../agents/session-sources'
import { applyEvent, pushEvents } from '../event-push'
import type { ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'
import { checkSeenAddress, formatAuthResultMessage, type AuthResult } from './auth-messages'

// The message of an auth request is all there is of it, so that one from before a restart can still be answered.

/** True when a waiting request took the answer. */
export async function respondToCredential(
  context: SessionContext,
  sessionId: string,
  requestId: string,
  response: CredentialResponse,
): Promise<boolean> {
  const managed = context.sessions.get(sessionId)
  if (managed) await context.operations.ensureMessagesLoaded(managed)
  const request = managed?.messages.find((message) => message.authRequestId === requestId)
  // No await lies between this check and the mark set below, so two answers to one request can't
  // both pass.
  if (!managed || request?.authStatus !== 'pending' || managed.authAnswers?.has(requestId)) {
    context.log.warn('Cannot respond to credential - no pending request for', requestId)
    return false
  }
  context.log.info(`Credential response for ${requestId}: cancelled=${response.cancelled === true}`)
  // Another window may answer while this answer is being saved.
  managed.authAnswers = new Set(managed.authAnswers).add(requestId)
  try {
    // A cancelled or failed answer comes back as a result too, so the request leaves its pending
    // state either way.
    await completeAuthRequest(context, sessionId, await takeAnswer(context, managed, request, response))
  } finally {
    // Runs on a throw as well; a mark left behind would refuse later answers to a request that is
    // still pending.
    managed.authAnswers.delete(requestId)
  }
  return true
}

async function takeAnswer(
  context: SessionContext,
  managed: ManagedSession,
  request: Message,
  response: CredentialResponse,
): Promise<AuthResult> {
  const sourceSlug = request.authSourceSlug ?? ''
  const result = { requestId: request.authRequestId ?? '', sourceSlug }
  if (response.cancelled) return { ...result, success: false, cancelled: true }
  try {
    const [source] = getSourcesBySlugs(managed.workspace.rootPath, [sourceSlug])
    if (!source || !context.sourceRuntime) throw new Error(`Source ${sourceSlug} not found`)
    // Has to come before the save, so that a credential typed for one address isn't stored for
    // another.
    checkSeenAddress(request, source)
    const credential = formatCredential(request, response)
    if (request.authCredentialMode === 'multi-header') {
      // The names go into the source's config, while the credential holds them together with their
      // values.
      keepHeaderNames(source, Object.keys(response.headers ?? {}))
    }
    await context.sourceRuntime.saveCredential(source, credential)
    managed.dadud?.markSourceUnseen(sourceSlug)
    return { ...result, success: true }
  } catch (error) {
    context.log.error(`Failed to save credentials for ${sourceSlug}:`, error)
    // Whatever was thrown above ends here as a failed result, and its message is what the agent
    // gets to read as the error.
    return { ...result, success: false, error: (error as Error).message || 'Failed to save credentials' }
  }
}

function formatCredential({ authCredentialMode }: Message, response: CredentialResponse): string {
  const { username = '', password = '', headers = {}, value } = response
  // A missing part is stored as an empty string: only the username "me" gives
  // {"username":"me","password":""}.
  if (authCredentialMode === 'basic') return JSON.stringify({ username, password })
  if (authCredentialMode === 'multi-header') return JSON.stringify(headers)
  // Reached for every other mode, and also when the request has none. An empty string is refused
  // like a missing value.
  if (!value) throw new Error('The credential is empty')
  return value
}

/** The source was signed in to, or won't be: the session shows it, and its agent is told and goes on. */
export async function completeAuthRequest(
  context: SessionContext,
  sessionId: string,
  result: AuthResult,
): Promise<void> {
  const { log, operations } = context
  const managed = context.sessions.get(sessionId)
  if (!managed) return log.warn(`Cannot complete auth request - session ${sessionId} not found`)
  await operations.ensureMessagesLoaded(managed)
  const { requestId, sourceSlug, success, cancelled, error, email, workspace } = result
  // After a cancelled request, a failure stops here and a success goes on; after a completed one,
  // both stop. A result whose id matches no message has no status and goes on.
  const status = managed.messages.find((message) => message.authRequestId === requestId)?.authStatus
  // Only a late success is news to the agent.
  if (status === 'completed' || (status !== undefined && status !== 'pending' && !success)) return

  const outcome = { requestId, success, cancelled, error, email, workspace }
  applyEvent(context, managed, { type: 'auth_completed', ...outcome })
  // Awaited before the agent is told, so that the source has been connected, or the attempt has
  // failed, when its next turn is asked for.
  if (success && sourceSlug) await enableSource(context, managed, sourceSlug)
  context.persist(managed)
  // Not awaited, so completion doesn't last as long as the sending. The rejection therefore needs
  // its own handler.
  operations
    .sendMessage(sessionId, formatAuthResultMessage(result))
    .catch((error: unknown) => log.error(`Failed to tell session ${sessionId} of its sign-in:`, error))
  log.info(`Auth request completed for ${sourceSlug}: ${success ? 'success' : 'failed'}`)
}

async function enableSource(context: SessionContext, managed: ManagedSession, slug: string): Promise<void> {
  const { id, enabledSourceSlugs = [], dadud, tokenRefreshManager } = managed
  if (!enabledSourceSlugs.includes(slug)) {
    // Builds a new list instead of changing the old one; a session without a list starts from an
    // empty one.
    managed.enabledSourceSlugs = [...enabledSourceSlugs, slug]
    // A window sends the whole list with its next change.
    pushEvents(context, managed, {
      type: 'sources_changed',
      enabledSourceSlugs: managed.enabledSourceSlugs,
    })
    context.log.info(`Auto-enabled source ${slug} in session ${id} after auth`)
  }
  // Done for a source that was already enabled too, and before the connection is tried.
  tokenRefreshManager?.clearCooldown(slug)
  try {
    if (dadud) await connectSources(context, managed, dadud, 'source auth')
  } catch (error) {
    // The next turn connects them again.
    context.log.warn(`Failed to connect source ${slug} after auth:`, error)
  }
}
