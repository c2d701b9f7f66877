import { randomBytes } from 'node:crypto'

const PLAN_TOKEN_TTL_MS = 30 * 60 * 1000

interface PlanTokenEntry {
  /** The binding that posted the plan. */
  bindingId: string
  planId: string
  planPath: string
  /** The message with the buttons, once it is sent. */
  messageId?: string
  createdAt: number
}

/** What stands behind the buttons of a plan. Each binding has one live token, that of its newest plan. */
export class PlanTokens {
  private readonly entries = new Map<string, PlanTokenEntry>()

  issue(bindingId: string, planId: string, planPath: string): string {
    this.withdraw(bindingId)
    const token = randomBytes(6).toString('base64url')
    this.entries.set(token, { bindingId, planId, planPath, createdAt: Date.now() })
    return token
  }

  /** The binding's plan can't be accepted any more. Gives the message that still has its buttons. */
  withdraw(bindingId: string): string | undefined {
    const found = [...this.entries].find(([, entry]) => entry.bindingId === bindingId)
    if (!found) return undefined
    this.entries.delete(found[0])
    return found[1].messageId
  }

  noteMessage(token: string, messageId: string): void {
    const entry = this.entries.get(token)
    if (entry) entry.messageId = messageId
  }

  /** Gives the entry once, so that a plan is acted on once. */
  take(token: string): PlanTokenEntry | undefined {
    const entry = this.entries.get(token)
    this.entries.delete(token)
    return entry && Date.now() - entry.createdAt <= PLAN_TOKEN_TTL_MS ? entry : undefined
  }
}
