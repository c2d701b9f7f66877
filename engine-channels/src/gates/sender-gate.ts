import type { PairingStore } from './pairing-store'

export interface SenderResult {
  allowed: boolean
  /** For a sender who may ask the operator to be let in; null when too many do. */
  pairingCode?: string | null
}

/** Who may talk to the agent. */
export class SenderGate {
  private readonly allowedUsers: Set<string>

  constructor(
    private readonly policy: string,
    allowedUsers: string[] = [],
    private readonly pairing?: PairingStore,
  ) {
    this.allowedUsers = new Set(allowedUsers)
  }

  /** May give the sender a code. */
  check(senderId: string, senderName: string): SenderResult {
    if (this.isAllowed(senderId)) return { allowed: true }
    if (this.policy !== 'pairing') return { allowed: false }
    return {
      allowed: false,
      pairingCode: this.pairing?.createRequest(senderId, senderName || senderId) ?? null,
    }
  }

  isAllowed(senderId: string): boolean {
    if (this.policy === 'open') return true
    if (this.policy === 'allowlist') return this.allowedUsers.has(senderId)
    if (this.policy === 'pairing')
      return this.allowedUsers.has(senderId) || this.pairing?.isApproved(senderId) === true
    throw new Error(`Unknown sender policy: ${this.policy}`)
  }
}
