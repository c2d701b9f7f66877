/*
 * Keeps permission requests open until somebody answers, the time runs out or they are withdrawn.
 * add gives an id and a promise, and all three ways end in respond, which settles that promise and
 * reports the outcome through onResolved.
 */
import { randomUUID } from 'node:crypto'
import { sanitizeLogText } from '../text/sanitize-text'
import type { PermissionResponse } from './channel-bridge'

const ACP_PERMISSION_RESPONSE_TIMEOUT_MS = 300_000

interface OpenRequest {
  sessionId: string
  timer: NodeJS.Timeout
  answer: (response: PermissionResponse) => void
}

const CANCELLED: PermissionResponse = { outcome: { outcome: 'cancelled' } }

/** The engine's questions that wait for somebody in a chat. Each is answered once, at the latest by giving up. */
export class PermissionRequests {
  private readonly open = new Map<string, OpenRequest>()

  constructor(
    private readonly onResolved: (requestId: string, outcome: PermissionResponse['outcome']) => void,
  ) {}

  add(sessionId: string): { requestId: string; response: Promise<PermissionResponse> } {
    const requestId = `acp-permission-${randomUUID()}`
    const response = new Promise<PermissionResponse>((answer) => {
      const timer = setTimeout(() => {
        console.error(
          `[AcpBridge] permission request ${sanitizeLogText(requestId, 128)} timed out after ${ACP_PERMISSION_RESPONSE_TIMEOUT_MS}ms (session=${sanitizeLogText(sessionId, 128)})`,
        )
        this.respond(requestId, CANCELLED)
      }, ACP_PERMISSION_RESPONSE_TIMEOUT_MS)
      // unref keeps a waiting question from holding the process open. The executor runs at once,
      // so the request is in the map before add returns its id.
      this.open.set(requestId, { sessionId, timer: timer.unref(), answer })
    })
    return { requestId, response }
  }

  /** False when the request waits no more. */
  respond(requestId: string, response: PermissionResponse): boolean {
    const request = this.open.get(requestId)
    if (!request) return false
    clearTimeout(request.timer)
    // Deleted before anybody is told, so a second respond for the same id, even from within
    // onResolved, finds nothing and returns false.
    this.open.delete(requestId)
    request.answer(response)
    this.onResolved(requestId, response.outcome)
    return true
  }

  /** Gives up the requests of one session, or all. */
  withdraw(sessionId?: string): void {
    for (const [requestId, request] of [...this.open])
      if (sessionId === undefined || request.sessionId === sessionId) this.respond(requestId, CANCELLED)
  }
}
