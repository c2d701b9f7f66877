import * as z from 'zod'
import { errorResponse, type SessionToolContext, type SessionToolResult } from '../session-tool'

export const optionalSessionId = z.string().optional().describe('Session ID. Omit for the current session')

export const describeTarget = (sessionId?: string) => (sessionId ? `session ${sessionId}` : 'current session')

export const notAvailable = (toolName: string) =>
  errorResponse(`${toolName} is not available in this context.`)

/** The answer for a session that the server doesn't hold. */
export function refuseUnknownSession(
  { callbacks }: SessionToolContext,
  sessionId?: string,
): SessionToolResult | undefined {
  if (!sessionId || !callbacks.getSessionInfoFn || callbacks.getSessionInfoFn(sessionId)) return undefined
  return errorResponse(`Session not found: ${sessionId}`)
}
