import type { RequestContext } from '@lumet/shared/protocol/rpc-contracts'
import type { HandlerDeps } from './handler-deps'

/** For what opens programs on this machine's desktop: whoever sits at another one would not even see them. */
export function requireOwnWindow(caller: RequestContext, { windowManager }: HandlerDeps): void {
  if (!windowManager?.isOwnWindow(caller)) throw new Error('Folders open on the machine of their server only')
}
