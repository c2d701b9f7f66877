/*
 * Hands out six-digit codes that lead to a session and redeems each at most once. `generate`
 * stores an entry under platform and code, and `consume` finds it by the same key and removes it.
 * Beside the entries stand two counters of one-minute windows, one for codes issued by a workspace
 * and one for attempts by a sender. `consume` counts nothing itself, so its caller has to ask
 * `canConsume` first.
 */
import type { MessagingPlatform } from '@lumet/shared/protocol/messaging-types'
import { CodedError } from '@lumet/shared/protocol/rpc-contracts'
import { randomInt } from 'node:crypto'

const PAIRING_TTL_MS = 5 * 60 * 1000
const PAIRING_RATE_LIMIT_PER_MINUTE = 10
const PAIR_CONSUME_RATE_PER_MINUTE = 5
const WINDOW_MS = 60_000
const MAX_DRAWS = 6

export interface PairingEntry {
  workspaceId: string
  sessionId: string
  platform: MessagingPlatform
  code: string
  expiresAt: number
}

/** What the commands of one workspace need to redeem its codes. */
export interface PairingConsumer {
  /** Counts the attempt. */
  canConsume(platform: MessagingPlatform, senderId: string): boolean
  consume(platform: MessagingPlatform, code: string): { workspaceId: string; sessionId: string } | undefined
}

interface Window {
  startedAt: number
  count: number
}

/** The short-lived codes by which a chat is bound to a session. Kept in memory only, for all workspaces. */
export class PairingCodeManager {
  /** By platform and code. */
  private readonly entries = new Map<string, PairingEntry>()
  private readonly issued = new Map<string, Window>()
  private readonly attempts = new Map<string, Window>()

  generate(
    workspaceId: string,
    sessionId: string,
    platform: MessagingPlatform,
  ): { code: string; expiresAt: number } {
    if (!isWithinLimit(this.issued, workspaceId, PAIRING_RATE_LIMIT_PER_MINUTE)) {
      throw new CodedError('RATE_LIMIT', 'Pairing code rate limit exceeded')
    }
    const now = Date.now()
    // No timer removes expired codes. They go here or when somebody tries them.
    for (const [key, { expiresAt }] of this.entries) if (expiresAt < now) this.entries.delete(key)
    let code = drawCode()
    // Six draws at most, with the one above, so that the loop ends however many codes are taken.
    for (let i = 1; i < MAX_DRAWS && this.entries.has(keyOf(platform, code)); i++) code = drawCode()
    const expiresAt = now + PAIRING_TTL_MS
    this.entries.set(keyOf(platform, code), { workspaceId, sessionId, platform, code, expiresAt })
    return { code, expiresAt }
  }

  /** Gives the entry once. Whoever tries codes can't tell one of another workspace from none. */
  consume(workspaceId: string, platform: MessagingPlatform, code: string): PairingEntry | undefined {
    const key = keyOf(platform, code)
    const entry = this.entries.get(key)
    // A code of another workspace stays in the map, so its own chat can still redeem it.
    if (entry?.workspaceId !== workspaceId) return undefined
    // Removed before the expiry is checked, so a late attempt uses the code up too.
    this.entries.delete(key)
    return entry.expiresAt < Date.now() ? undefined : entry
  }

  canConsume(workspaceId: string, platform: MessagingPlatform, senderId: string): boolean {
    const sender = `${workspaceId}:${platform}:${senderId}`
    return isWithinLimit(this.attempts, sender, PAIR_CONSUME_RATE_PER_MINUTE)
  }

  clearWorkspace(workspaceId: string): void {
    for (const [key, entry] of this.entries) if (entry.workspaceId === workspaceId) this.entries.delete(key)
  }
}

function isWithinLimit(windows: Map<string, Window>, key: string, limit: number): boolean {
  const now = Date.now()
  const open = windows.get(key)
  // A refused call isn't counted. With a limit of 5, the window opens at 1, four more calls bring
  // it to 5, and the sixth gets false.
  if (open && now - open.startedAt <= WINDOW_MS) return open.count < limit && ++open.count > 0
  // Strangers may write from any number of accounts.
  for (const [other, { startedAt }] of windows) if (now - startedAt > WINDOW_MS) windows.delete(other)
  windows.set(key, { startedAt: now, count: 1 })
  return true
}

function keyOf(platform: MessagingPlatform, code: string): string {
  return `${platform}:${code}`
}

function drawCode(): string {
  // Keeps leading zeros: 42 becomes "000042".
  return String(randomInt(1_000_000)).padStart(6, '0')
}
