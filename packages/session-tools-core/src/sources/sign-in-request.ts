import type { CredentialPrompt } from '@lumet/shared/protocol/session-events'
import type { AuthRequestType } from '@lumet/shared/sessions/message-types'
import { getSourceAddress } from '@lumet/shared/sources/source-auth'
import { listOrigins } from '@lumet/shared/sources/source-credentials'
import { loadSource } from '@lumet/shared/sources/source-folders'
import type { LoadedSource } from '@lumet/shared/sources/source-types'
import * as z from 'zod'
import { Refusal, type SessionToolContext } from '../session-tool'

export const OAuthTriggerSchema = z.object({
  sourceSlug: z.string().describe('The slug of the source to authenticate'),
})

/** For the agent: nobody is asked for a sign-in that holds, also when the source's configuration names more rights since. */
export const IF_RIGHTS_LACK =
  ' If its rights do not suffice, set isAuthenticated to false in its config.json, where an API also names its scopes, and call this tool again.'

export function requireSource({ workspacePath }: SessionToolContext, slug: string): LoadedSource {
  const source = loadSource(workspacePath, slug)
  if (!source) throw new Refusal(`Source '${slug}' not found.`)
  return source
}

interface SignInRequest extends CredentialPrompt {
  type: AuthRequestType
  service?: string
  description?: string
}

function generateRequestId(prefix: string): string {
  return `${prefix}-${Date.now()}-${Math.random().toString(36).slice(2, 8)}`
}

/** Shows the user a card in the session. The turn ends with it; the answer comes as a message of its own. */
export function requestSignIn(
  { sessionId, callbacks }: SessionToolContext,
  { config }: LoadedSource,
  request: SignInRequest,
): void {
  if (!callbacks.onAuthRequest) throw new Refusal('Authentication is not available in this context.')
  callbacks.onAuthRequest({
    ...request,
    // Password managers know by it what a form is for, and the user who gets what they give.
    sourceUrl: getSourceAddress({ config }),
    sourceOrigins: listOrigins({ config }),
    requestId: generateRequestId(request.type),
    sessionId,
    sourceSlug: config.slug,
    sourceName: config.name,
  })
}
