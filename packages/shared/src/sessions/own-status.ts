import { FALLBACK_STATUS_ID } from '../statuses/default-statuses'
import type { PersistedSessionFields } from './session-types'

/** The status that a session was given, also while the workspace has none of that id and lists show another. */
export function getOwnStatus({
  sessionStatus,
  goneStatus,
}: Pick<PersistedSessionFields, 'sessionStatus' | 'goneStatus'>): string {
  const shown = sessionStatus || FALLBACK_STATUS_ID
  return shown === FALLBACK_STATUS_ID ? (goneStatus ?? shown) : shown
}
