/*
 * Picks the window that a session's command applies to, or words the reason why there is none. The
 * functions only read the list they are given and change no window. A candidate is found first, by
 * id or as the session's own, and then checked for a lock and for an owner.
 */
import type { BrowserInstanceInfo } from '@lumet/shared/protocol/contracts/browser-pane'

/**
 * resolveLifecycleWindowTarget fills in either `target` or `reason`, not both.
 */
export interface BrowserTargetResolution {
  windows: BrowserInstanceInfo[]
  target?: BrowserInstanceInfo
  /** Why there is no target. */
  reason?: string
}

/** The one that the session works in, else the one that its agent has seen last, else one that it has opened. */
export function findOwnWindow(
  windows: BrowserInstanceInfo[],
  sessionId: string,
  seenId?: string,
): BrowserInstanceInfo | undefined {
  const owned = windows.filter(({ ownerSessionId }) => ownerSessionId === sessionId)
  // The seen window counts only while the session owns it. Otherwise the first owned one in list
  // order is taken.
  return (
    windows.find(({ boundSessionId }) => boundSessionId === sessionId) ??
    owned.find(({ id }) => id === seenId) ??
    owned[0]
  )
}

/** The window that a session's command is for. One that belongs to another session is never touched. */
export function resolveLifecycleWindowTarget(
  windows: BrowserInstanceInfo[],
  sessionId: string,
  command: 'release' | 'close' | 'hide',
  requestedId?: string,
  seenId?: string,
): BrowserTargetResolution {
  if (windows.length === 0) {
    return { windows, reason: 'No browser windows are available. Use "open" first.' }
  }
  // A named window is found whoever has it, so the checks below must follow before it is handed
  // out.
  const target = requestedId
    ? windows.find(({ id }) => id === requestedId)
    : findOwnWindow(windows, sessionId, seenId)
  if (!target) return { windows, reason: explainMissing(command, requestedId) }
  // The lock decides before the owner. A window opened by session two but bound to session one is
  // open to one and refused to two.
  const reason = explainLock(target, sessionId) ?? explainOwner(target, sessionId)
  return reason ? { windows, reason } : { windows, target }
}

function explainMissing(command: string, requestedId: string | undefined): string {
  return requestedId
    ? explainUnknownWindow(requestedId)
    : `No ${command} target is currently associated with this session. Use "windows", then "${command} <id>".`
}

export function explainUnknownWindow(id: string): string {
  return `Browser window "${id}" not found. Use "windows" to list available windows.`
}

export function explainLock(
  { id, boundSessionId }: BrowserInstanceInfo,
  sessionId: string,
): string | undefined {
  if (!boundSessionId || boundSessionId === sessionId) return undefined
  return `Browser window "${id}" is locked to session ${boundSessionId}.`
}

export function explainOwner(
  { id, boundSessionId, ownerSessionId }: BrowserInstanceInfo,
  sessionId: string,
): string | undefined {
  // A bound window passes here even if bound to another session, so this check is enough only
  // after explainLock.
  if (boundSessionId || !ownerSessionId || ownerSessionId === sessionId) return undefined
  return `Browser window "${id}" is currently owned by session ${ownerSessionId}.`
}
