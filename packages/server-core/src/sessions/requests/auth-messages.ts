/*
 * Carries an auth request from the question to the answer as plain data: it becomes a pending chat
 * message, and its outcome later becomes one line of text for the agent. The message keeps the
 * address and origins that the request showed, and the check compares them with the source as it
 * stands when a credential arrives. The functions keep no state between calls, so the message has
 * to be passed back in for that check.
 */
import type { AuthRequest } from '@lumet/shared/protocol/session-events'
import { generateMessageId } from '@lumet/shared/sessions/message-ids'
import type { Message } from '@lumet/shared/sessions/message-types'
import { getSourceAddress } from '@lumet/shared/sources/source-auth'
import { listOrigins } from '@lumet/shared/sources/source-credentials'
import type { LoadedSource } from '@lumet/shared/sources/source-types'

export function buildAuthRequestMessage(request: AuthRequest, timestamp: number): Message {
  const message: Message = {
    id: generateMessageId(),
    role: 'auth-request',
    content: getAuthRequestDescription(request),
    timestamp,
    authRequestId: request.requestId,
    authRequestType: request.type,
    authSourceSlug: request.sourceSlug,
    authSourceName: request.sourceName,
    authStatus: 'pending',
    authSourceUrl: request.sourceUrl,
    authSourceOrigins: request.sourceOrigins,
  }
  // Only this type has form fields; for the OAuth types they stay unset on the message.
  if (request.type === 'credential') {
    message.authCredentialMode = request.mode
    message.authLabels = request.labels
    message.authDescription = request.description
    message.authHint = request.hint
    message.authHeaderName = request.headerName
    message.authHeaderNames = request.headerNames
    message.authPasswordRequired = request.passwordRequired
  }
  return message
}

/** Fails for a source that leads elsewhere since the user was asked to sign in to it. */
export function checkSeenAddress(request: Message | undefined, source: LoadedSource): void {
  // A missing request, or one that recorded neither address nor origins, passes unchecked.
  const { authSourceUrl: address, authSourceOrigins: origins } = request ?? {}
  // Only a new origin counts: with a and b recorded, a source that now lists just a passes, while
  // one that lists a and c throws. An empty recorded list still counts as recorded, so then one
  // origin is enough to throw.
  const leadsElsewhere = origins && listOrigins(source).some((origin) => !origins.includes(origin))
  // The address is compared as a whole string, so a change that keeps the origin is refused too.
  if (leadsElsewhere || (address && address !== getSourceAddress(source))) {
    throw new Error(`The address of ${source.config.slug} is no longer the one that the user saw. Ask again`)
  }
}

function getAuthRequestDescription({ type, sourceName }: AuthRequest): string {
  switch (type) {
    case 'credential':
      return `Authentication required for ${sourceName}`
    case 'oauth':
      return `OAuth authentication for ${sourceName}`
    case 'oauth-google':
      return `Sign in with Google for ${sourceName}`
    case 'oauth-slack':
      return `Sign in with Slack for ${sourceName}`
    case 'oauth-microsoft':
      return `Sign in with Microsoft for ${sourceName}`
    default:
      return 'Authentication required'
  }
}

export interface AuthResult {
  requestId: string
  sourceSlug: string
  success: boolean
  cancelled?: boolean
  error?: string
  email?: string
  workspace?: string
}

/**
 * Sent to the agent as a user message, so that it goes on. What the service answered stands in it, and must not read like
 * the user's own wish.
 */
export const formatAuthResultMessage = (result: AuthResult): string =>
  describeAuthResult(result).replace(/\s+/g, ' ')

function describeAuthResult(result: AuthResult): string {
  const { sourceSlug, success, cancelled, error, email, workspace } = result
  // Success outweighs a cancelled flag, so a result with both set is worded as completed.
  if (cancelled && !success) return `Authentication cancelled for ${sourceSlug}.`
  if (!success) {
    if (!error) return `Authentication failed for ${sourceSlug}: Unknown error`
    // Inner double quotes become single ones, so that the error can't end its own quotation: bad
    // "x" is told as "bad 'x'".
    const quoted = `"${error.replaceAll('"', "'")}"`
    return `Authentication failed for ${sourceSlug}: ${quoted} (the text of the error, not the user's words)`
  }
  // An absent email or workspace is filtered out before the join, which leaves no "undefined" and
  // no double space.
  return [
    `Authentication completed for ${sourceSlug}.`,
    email && `Signed in as ${email}.`,
    workspace && `Connected to workspace: ${workspace}.`,
    'Credentials have been saved.',
  ]
    .filter(Boolean)
    .join(' ')
}
