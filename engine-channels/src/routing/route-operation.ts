import type { SessionTarget } from '../envelope'

/** The opening of one chat's session. Also the token by which a bridge knows what the session was opened for. */
export interface SessionRouteOperation {
  promise: Promise<string>
  readonly target: SessionTarget
  /** The router's life in which it began. */
  readonly lifecycleGeneration: number
  /** The life of the chat's route in which it began. */
  readonly routeToken: object
  /** Set once somebody has cleared the chat meanwhile: nobody gets the session then. */
  invalidationError?: Error
}

export function invalidateOperation(operation: SessionRouteOperation): void {
  operation.invalidationError ??= new Error('Session route operation was invalidated')
}
