/*
 * Checks permission data of unknown shape and remembers which session a request belongs to. A
 * request goes in by add, moves from the open map to the answered one when it is answered here,
 * and leaves both by forget or forgetSession. The two functions before the class keep no state of
 * their own.
 */
import { isRecord } from '@lumet/core/is-record'
import type { PermissionRequestEvent, PermissionResponse } from './channel-bridge'

const MAX_RESPONDED_PERMISSION_REQUESTS = 256

type Outcome = PermissionResponse['outcome']

export function isPermissionRequest(
  data: unknown,
): data is PermissionRequestEvent['request'] & { requestId: string } {
  if (!isRecord(data) || typeof data.requestId !== 'string') return false
  const { toolCall, options } = data
  return (
    isRecord(toolCall) &&
    [toolCall.toolCallId, toolCall.kind].every((text) => typeof text === 'string') &&
    Array.isArray(options) &&
    options.every((option) => isRecord(option) && typeof option.optionId === 'string')
  )
}

/**
 * Builds a new object from the known fields, so whatever else the value holds is left behind.
 * 'selected' without a string optionId gives undefined.
 */
export function parsePermissionOutcome(value: unknown): Outcome | undefined {
  if (!isRecord(value)) return undefined
  if (value.outcome === 'cancelled') return { outcome: 'cancelled' }
  return value.outcome === 'selected' && typeof value.optionId === 'string'
    ? { outcome: 'selected', optionId: value.optionId }
    : undefined
}

/** Which session asked what, until the daemon says what became of it. */
export class DaemonPermissions {
  private readonly open = new Map<string, string>()
  /** The oldest first. */
  private readonly answered = new Map<string, string>()

  add(requestId: string, sessionId: string): void {
    this.open.set(requestId, sessionId)
  }

  /** The session of a request that nobody has answered here. */
  openSession(requestId: string): string | undefined {
    return this.open.get(requestId)
  }

  /**
   * An answered request still has an owner here, whereas openSession no longer finds it.
   */
  ownerOf(requestId: string): string | undefined {
    return this.open.get(requestId) ?? this.answered.get(requestId)
  }

  markAnswered(requestId: string, sessionId: string): void {
    this.open.delete(requestId)
    this.answered.set(requestId, sessionId)
    // A Map gives its keys in order of insertion, so the first key is the oldest. The 257th entry
    // takes the size past 256 and pushes that one out.
    const [oldest] = this.answered.keys()
    if (this.answered.size > MAX_RESPONDED_PERMISSION_REQUESTS) this.answered.delete(oldest!)
  }

  forget(requestId: string): void {
    this.open.delete(requestId)
    this.answered.delete(requestId)
  }

  forgetSession(sessionId: string): void {
    for (const requests of [this.open, this.answered])
      for (const [requestId, owner] of [...requests]) if (owner === sessionId) requests.delete(requestId)
  }
}
