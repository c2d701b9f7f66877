import type { AuthRequest } from '@lumet/shared/protocol/session-events'
import { generateMessageId } from '@lumet/shared/sessions/message-ids'
import type { Message } from '@lumet/shared/sessions/message-types'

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
  }
  if (request.type === 'credential') {
    message.authCredentialMode = request.mode
    message.authLabels = request.labels
    message.authDescription = request.description
    message.authHint = request.hint
    message.authHeaderName = request.headerName
    message.authHeaderNames = request.headerNames
    message.authSourceUrl = request.sourceUrl
    message.authPasswordRequired = request.passwordRequired
  }
  return message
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

/** Sent to the agent as a user message, so that it goes on. */
export function formatAuthResultMessage(result: AuthResult): string {
  const { sourceSlug, success, cancelled, error, email, workspace } = result
  if (cancelled && !success) return `Authentication cancelled for ${sourceSlug}.`
  if (!success) return `Authentication failed for ${sourceSlug}: ${error || 'Unknown error'}`
  return [
    `Authentication completed for ${sourceSlug}.`,
    email && `Signed in as ${email}.`,
    workspace && `Connected to workspace: ${workspace}.`,
    'Credentials have been saved.',
  ]
    .filter(Boolean)
    .join(' ')
}
