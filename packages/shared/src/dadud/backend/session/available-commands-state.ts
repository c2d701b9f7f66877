import type { AvailableCommandsSnapshot } from '../../core/agent-types'
import { parseAvailableCommandsUpdate } from './available-commands'
import type { LooseRecord } from '../lenient-record'

const WAIT_MS = 2000

/** The slash commands and skills that the engine last announced for an agent's session. */
export class AvailableCommandsState {
  private latest: AvailableCommandsSnapshot | undefined
  /** Announced while the session was still being set up. */
  private readonly held = new Map<string, LooseRecord>()
  private readonly waiters = new Set<(snapshot?: AvailableCommandsSnapshot) => void>()

  constructor(
    private readonly onSnapshot: (snapshot: AvailableCommandsSnapshot) => void,
    private readonly debug: (text: string) => void,
  ) {}

  get snapshot(): AvailableCommandsSnapshot | undefined {
    return this.latest
  }

  hold(engineSessionId: string, update: LooseRecord): void {
    this.held.set(engineSessionId, update)
  }

  /** The set-up has ended; what other sessions announced meanwhile is not for this agent. */
  flushPendingAvailableCommandsUpdate(engineSessionId: string | undefined): void {
    const update = engineSessionId === undefined ? undefined : this.held.get(engineSessionId)
    this.held.clear()
    if (update) this.handleAvailableCommandsUpdate(update)
  }

  handleAvailableCommandsUpdate(update: LooseRecord): void {
    const snapshot = parseAvailableCommandsUpdate(update)
    if (!snapshot) {
      this.debug('Orvan available_commands_update ignored because it contained no commands or skills')
      return
    }
    this.latest = snapshot
    this.resolveAvailableCommandsWaiters(snapshot)
    this.onSnapshot(snapshot)
  }

  /** Nothing when none arrives in time, or the engine session is dropped. */
  waitForAvailableCommandsSnapshot(timeoutMs = WAIT_MS): Promise<AvailableCommandsSnapshot | undefined> {
    if (this.latest) return Promise.resolve(this.latest)
    return new Promise((resolve) => {
      const finish = (snapshot?: AvailableCommandsSnapshot) => {
        clearTimeout(timer)
        this.waiters.delete(finish)
        resolve(snapshot)
      }
      const timer = setTimeout(() => {
        this.debug('Orvan slash command refresh timed out waiting for available_commands_update')
        finish()
      }, timeoutMs)
      this.waiters.add(finish)
    })
  }

  /** So that the next refresh asks the engine. */
  invalidateAvailableCommandsSnapshot(reason: string): void {
    if (this.latest) this.debug(`Orvan slash command snapshot invalidated: ${reason}`)
    this.latest = undefined
  }

  /** The engine session is gone, and its commands with it. */
  clear(): void {
    this.latest = undefined
    this.held.clear()
    this.resolveAvailableCommandsWaiters(undefined)
  }

  private resolveAvailableCommandsWaiters(snapshot: AvailableCommandsSnapshot | undefined): void {
    for (const finish of [...this.waiters]) finish(snapshot)
  }
}
