import type { SessionToolName } from '@lumet/shared/dadud/session-tools'
import type { PoolToolResult } from '@lumet/shared/mcp/tool-pool'
import {
  getSessionDataPath,
  getSessionPath,
  getSessionPlansPath,
} from '@lumet/shared/sessions/session-folders'
import type * as z from 'zod'
import { getSessionScopedToolCallbacks, type SessionScopedToolCallbacks } from './session-tool-callbacks'

/** What a tool may know of the session that calls it. */
export interface SessionToolContext {
  sessionId: string
  /** The root folder of the session's workspace. */
  workspacePath: string
  sessionPath: string
  plansFolderPath: string
  dataPath: string
  callbacks: Partial<SessionScopedToolCallbacks>
  /** Comes when nobody waits for the tool's result any more. */
  signal?: AbortSignal
}

export function createSessionToolContext(
  sessionId: string,
  workspacePath: string,
  signal?: AbortSignal,
): SessionToolContext {
  return {
    sessionId,
    workspacePath,
    sessionPath: getSessionPath(workspacePath, sessionId),
    plansFolderPath: getSessionPlansPath(workspacePath, sessionId),
    dataPath: getSessionDataPath(workspacePath, sessionId),
    callbacks: getSessionScopedToolCallbacks(sessionId),
    signal,
  }
}

export type SessionToolResult = PoolToolResult

export const successResponse = (text: string): SessionToolResult => ({ content: text, isError: false })

export const errorResponse = (message: string): SessionToolResult => ({
  content: `[ERROR] ${message}`,
  isError: true,
})

/** As `errorResponse`, in the words of the tools that hand their work to the agent itself. */
export const plainErrorResponse = (message: string): SessionToolResult => ({
  content: `Error: ${message}`,
  isError: true,
})

/** Thrown for what the agent asked wrongly. Its text stands alone, without the tool's own words for a failure. */
export class Refusal extends Error {}

/** One of the app's own tools for the agent. Whether Plan mode allows it is said beside the tools' names. */
export interface SessionToolDef<Args extends z.ZodObject = z.ZodObject> {
  name: SessionToolName
  description: string
  /** The arguments are held against it before the handler runs. */
  inputSchema: Args
  /** Changes nothing. */
  readOnly?: true
  /** What the agent reads, before the reason, when the handler throws anything but a refusal. */
  failure: string
  handler: (context: SessionToolContext, args: z.infer<Args>) => Promise<SessionToolResult>
}

export function sessionTool<Args extends z.ZodObject>(definition: SessionToolDef<Args>): SessionToolDef {
  // Whoever calls the handler has parsed the arguments by this very schema.
  return definition
}
