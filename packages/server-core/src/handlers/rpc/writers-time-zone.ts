import { getChosenTimeZone } from '@lumet/shared/config/preferences/preferences'
import type { RequestContext } from '@lumet/shared/protocol/rpc-contracts'
import type { HandlerDeps } from '../handler-deps'

/**
 * By which "today" is meant in a message. The one chosen in the settings is that of whoever sits here: others who write
 * have clocks of their own.
 */
export function findWritersTimeZone(
  { windowManager }: HandlerDeps,
  writer: RequestContext,
  ownTimeZone: string | undefined,
): string | undefined {
  return (windowManager?.isOwnWindow(writer) ? getChosenTimeZone() : undefined) ?? ownTimeZone
}
