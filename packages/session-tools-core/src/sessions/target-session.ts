import * as z from 'zod'
import {
  errorResponse,
  successResponse,
  type SessionToolContext,
  type SessionToolResult,
} from '../session-tool'

export const optionalSessionId = z.string().optional().describe('Session ID. Omit for the current session')

export const describeTarget = (sessionId?: string) => (sessionId ? `session ${sessionId}` : 'current session')

export const notAvailable = (toolName: string) =>
  errorResponse(`${toolName} is not available in this context.`)

/** Asked for the chats of November, a model would miscount milliseconds. */
export const tellFacts = (facts: object): SessionToolResult =>
  successResponse(
    JSON.stringify(
      facts,
      (key, value: unknown) =>
        key === 'createdAt' && value ? new Date(value as number).toISOString() : value,
      2,
    ),
  )

/** The answer for a session that the server doesn't hold. */
export function refuseUnknownSession(
  { callbacks }: SessionToolContext,
  sessionId?: string,
): SessionToolResult | undefined {
  if (!sessionId || !callbacks.getSessionInfoFn || callbacks.getSessionInfoFn(sessionId)) return undefined
  return errorResponse(`Session not found: ${sessionId}`)
}
