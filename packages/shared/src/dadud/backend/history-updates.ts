/*
 * Gets a stored session's past updates by asking the engine for the list and, where that fails, by
 * having it load the session again. During such a load the updates don't come back in the answer:
 * whoever receives them passes each to collect, which files it under the session's id until the
 * load ends.
 */
import type { AcpMcpServer } from '../core/agent-types'
import type { EngineConnection } from './engine-connection'
import { asRecord, asRecords, asText, type LooseRecord } from './lenient-record'

export interface HistoryUpdatesRequest {
  engineSessionId: string
  cwd: string
  /**
   * Called only for the fallback, since just session/load takes the servers.
   */
  getMcpServers(): AcpMcpServer[]
  debug(text: string): void
}

/** Fetches the updates that a stored engine session once sent. */
export class HistoryUpdates {
  /**
   * A key is present only while its session is being repeated, which is how collect tells history
   * from live updates.
   */
  private readonly collected = new Map<string, LooseRecord[]>()

  constructor(private readonly connection: Pick<EngineConnection, 'ensure' | 'request'>) {}

  /** Takes an update of a session that is being repeated for its history; false for any other. */
  collect(engineSessionId: string, update: LooseRecord): boolean {
    const updates = this.collected.get(engineSessionId)
    updates?.push(update)
    return updates !== undefined
  }

  async load(request: HistoryUpdatesRequest): Promise<LooseRecord[]> {
    const { engineSessionId, cwd } = request
    // Outside the try, so a failure here rejects the load and doesn't lead to the fallback.
    await this.connection.ensure()
    try {
      const method = 'orvan/session/loadUpdates'
      const answer = await this.connection.request(
        method,
        { sessionId: engineSessionId, cwd },
        { timeoutMs: 30_000, label: `ext/${method}` },
      )
      const { updates } = asRecord(answer)
      // An empty list is a full answer too; an answer without a list goes on to the fallback.
      if (Array.isArray(updates)) return asRecords(updates)
    } catch (error) {
      const reason =
        error instanceof Error ? error.message : (asText(asRecord(error).message) ?? String(error))
      request.debug(
        `Orvan loadSessionMessages extension unavailable; falling back to session/load for ${engineSessionId}: ${reason}`,
      )
    }
    return this.repeatSession(request)
  }

  /** An engine without the call above repeats a session's updates whenever it loads it. */
  private async repeatSession(request: HistoryUpdatesRequest): Promise<LooseRecord[]> {
    const { engineSessionId, cwd } = request
    const updates: LooseRecord[] = []
    // Has to be set before the request, as the updates arrive while it is pending.
    this.collected.set(engineSessionId, updates)
    try {
      await this.connection.request(
        'session/load',
        { sessionId: engineSessionId, cwd, mcpServers: request.getMcpServers() },
        { timeoutMs: 60_000 },
      )
      return updates
    } finally {
      // Also runs when the load fails or times out; a key left behind would swallow the session's
      // later updates.
      this.collected.delete(engineSessionId)
    }
  }
}
