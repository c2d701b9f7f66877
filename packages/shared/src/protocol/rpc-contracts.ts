import type { Push } from './contract'

/** Who asks: given to every handler call. */
export interface RequestContext {
  clientId: string
  workspaceId: string | null
  webContentsId: number | null
  /** The person, in all their windows and after each restart. Earlier versions don't tell. */
  writer?: string
  /** The same when a client asks again that heard no answer. */
  requestId?: string
}

// Handlers declare their own argument types; the wire cannot check them, so each handler validates what it needs.
// eslint-disable-next-line @typescript-eslint/no-explicit-any
export type HandlerFn = (ctx: RequestContext, ...args: any[]) => unknown

export type PushTarget =
  | { to: 'all'; exclude?: string }
  | { to: 'workspace'; workspaceId: string; exclude?: string }
  | { to: 'client'; clientId: string }

export type EventSink = <Args extends unknown[]>(
  push: Push<Args>,
  target: PushTarget,
  ...args: NoInfer<Args>
) => void

/** What handler families see of the RPC server. */
export interface RpcServer {
  handle(channel: string, handler: HandlerFn): void
  push: EventSink
  invokeClient(clientId: string, channel: string, ...args: unknown[]): Promise<unknown>
  updateClientWorkspace?(clientId: string, workspaceId: string): void
  hasWorkspaceClients?(workspaceId: string): boolean
}

/** What pages and other callers see of a connection to a server. */
export interface RpcClient {
  invoke(channel: string, ...args: unknown[]): Promise<unknown>
  /** Gives back its undo. */
  on(channel: string, callback: (...args: unknown[]) => void): () => void
  /** `forOthers` answers a server on another machine, which may do less here. */
  handleCapability(channel: string, handler: CapabilityHandler, forOthers?: CapabilityHandler): void
}

export type CapabilityHandler = (...args: unknown[]) => unknown

/** An error whose `code` travels to the caller beside its message. */
export class CodedError extends Error {
  constructor(
    readonly code: string | number,
    message: string,
    readonly data?: unknown,
  ) {
    super(message)
    this.name = 'CodedError'
  }
}
