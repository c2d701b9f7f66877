/*
 * Keeps requests for administrator commands in memory until the user answers. createRequest fixes
 * the verdict, the hash and the deadline; resolveApproval takes the request out of the map and
 * checks hash, policy and deadline, in that order, before the answer counts. Both hand their audit
 * lines over without waiting, and neither runs the command.
 */
import { createHash } from 'node:crypto'
import type { Logger } from '@lumet/core/scoped-logger'
import { appendPrivilegedAudit } from './privileged-audit-log'
import { validatePolicy } from './privileged-command-policy'

const DEFAULT_APPROVAL_TTL_SECONDS = 120

export interface PrivilegedRequestInput {
  requestId: string
  sessionId: string
  command: string
  reason?: string
  impact?: string
  approvalTtlSeconds?: number
}

export interface ApprovedRequest extends PrivilegedRequestInput {
  commandHash: string
  approvalTtlSeconds: number
  createdAt: number
  /**
   * In milliseconds since 1970, like createdAt, whereas the lifetime is in seconds.
   */
  expiresAt: number
}

export interface PrivilegedRequest extends ApprovedRequest {
  policyAllowed: boolean
  policyReason?: string
}

/**
 * A result that is ok says that the answer counts, not that it was a yes.
 */
export type ApprovalResult = { ok: true; request: ApprovedRequest } | { ok: false; reason: string }

/**
 * Makes the user's approval of an administrator command binding: it holds for one command text, for a short time, once,
 * and every step is on record.
 */
export class PrivilegedExecutionBroker {
  /**
   * By request id: a second request under the same id replaces the first.
   */
  private readonly pending = new Map<string, PrivilegedRequest>()

  constructor(private readonly log: Pick<Logger, 'warn'>) {}

  /** Never refuses; what the policy doesn't allow is refused when the answer comes. */
  createRequest(input: PrivilegedRequestInput): PrivilegedRequest {
    const { requestId, sessionId, command, reason, impact } = input
    const approvalTtlSeconds = input.approvalTtlSeconds ?? DEFAULT_APPROVAL_TTL_SECONDS
    const createdAt = Date.now()
    const expiresAt = createdAt + approvalTtlSeconds * 1000
    const verdict = validatePolicy(command)
    // Taken from the text as given, while the policy trims and lower-cases its copy: a changed
    // space or capital gives another hash.
    const commandHash = hashCommand(command)
    // Spreading false adds no key, so an allowed request has no policyReason at all, on record or
    // in the result.
    const policy = {
      policyAllowed: verdict.allowed,
      ...(!verdict.allowed && { policyReason: verdict.reason }),
    }
    const approval = { reason, impact, approvalTtlSeconds, createdAt, expiresAt }
    const request = { requestId, sessionId, command, commandHash, ...approval, ...policy }
    this.pending.set(requestId, request)
    const ids = { requestId, sessionId, commandHash, command }
    this.auditEvent('privileged_request_created', { ...ids, ...policy, createdAt, expiresAt })
    return request
  }

  /** Uses the request up, whatever comes out. Only on `ok` may the decision, be it yes or no, reach the agent. */
  resolveApproval(
    requestId: string,
    approved: boolean,
    { expectedCommandHash }: { expectedCommandHash?: string } = {},
  ): ApprovalResult {
    const held = this.pending.get(requestId)
    if (!held) return { ok: false, reason: 'No pending privileged request found' }
    // Gone before the checks, so an answer that fails one can't be tried again; it takes a new
    // request.
    this.pending.delete(requestId)

    const { policyAllowed, policyReason, ...request } = held
    const { sessionId, commandHash, expiresAt } = request
    const ids = { requestId, sessionId, commandHash }
    // Compared only when the caller names a hash.
    if (expectedCommandHash !== undefined && expectedCommandHash !== commandHash) {
      const hashes = { expectedCommandHash, actualCommandHash: commandHash }
      this.auditEvent('privileged_request_hash_mismatch', { requestId, sessionId, ...hashes })
      return { ok: false, reason: 'Command hash mismatch for privileged approval request' }
    }
    // Comes before the yes or no is looked at: a denial of such a command is refused as well.
    if (!policyAllowed) {
      this.auditEvent('privileged_request_blocked_by_policy', { ...ids, policyReason })
      return { ok: false, reason: policyReason ?? 'Command is not allowed by privileged policy' }
    }
    const resolvedAt = Date.now()
    // With the default of 120 s, a request made at 1,000,000 still holds at 1,120,000 and has
    // expired at 1,120,001.
    if (resolvedAt > expiresAt) {
      this.auditEvent('privileged_request_expired', { ...ids, expiresAt })
      return { ok: false, reason: 'Privileged approval request expired' }
    }
    const outcome = approved ? 'privileged_request_approved' : 'privileged_request_denied'
    this.auditEvent(outcome, { ...ids, resolvedAt })
    return { ok: true, request }
  }

  auditEvent(event: string, fields: Record<string, unknown>): void {
    appendPrivilegedAudit(this.log, event, fields)
  }
}

function hashCommand(command: string): string {
  return createHash('sha256').update(command, 'utf8').digest('hex')
}
