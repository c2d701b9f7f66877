import type { PermissionResponse } from './channel-bridge'
import type { toPromptBlocks } from './session-updates'

export interface DaemonEvent {
  type: string
  data?: unknown
}

/** One session of an engine that is served for several clients. */
export interface DaemonSessionClient {
  readonly sessionId: string
  readonly workspaceCwd: string
  /** Up to where the client has seen what happened. */
  readonly lastEventId: unknown
  /** Completes with the turn; fails when the signal aborts. */
  prompt(
    request: { prompt: ReturnType<typeof toPromptBlocks> },
    signal: AbortSignal,
  ): Promise<{ stopReason?: string }>
  /** What happens in the session, until the signal aborts or the daemon has no more to tell. */
  events(options: { signal: AbortSignal; lastEventId: unknown; resume: true }): AsyncIterable<DaemonEvent>
  respondToPermission(requestId: string, response: PermissionResponse): Promise<boolean>
  cancel(): Promise<void>
  /** Lets go of the session, which can be loaded again. */
  detach?(): Promise<void>
  shellCommand?(command: string, signal?: AbortSignal): Promise<{ output: string; exitCode?: number | null }>
  setModel(modelId: string): Promise<unknown>
}

export type DaemonSessionFactory = (wanted: {
  workspaceCwd: string
  modelServiceId?: string
  /** Only for a session that exists. */
  sessionId?: string
  sessionScope: string
  approvalMode?: string
}) => Promise<DaemonSessionClient>
