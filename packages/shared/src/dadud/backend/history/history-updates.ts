import type { AcpMcpServer } from '../../core/agent-types'
import type { EngineConnection } from '../process/engine-connection'
import type { UpdateCollectors } from '../session/engine-session-operations'
import { asRecord, asRecords, type LooseRecord } from '../lenient-record'

export interface HistoryUpdatesRequest {
  connection: Pick<EngineConnection, 'callAcp'>
  collectors: UpdateCollectors
  engineSessionId: string
  cwd: string
  /** Where the session's workspace is now. */
  workspacePath: string
  mcpServers: AcpMcpServer[]
  isTurnRunning: boolean
  debug: (text: string) => void
}

/** The updates that a stored engine session once sent. */
export async function loadHistoryUpdates(request: HistoryUpdatesRequest): Promise<LooseRecord[]> {
  const { connection, engineSessionId, cwd, workspacePath } = request
  const method = 'orvan/session/loadUpdates'
  try {
    const answer = await connection.callAcp(
      method,
      { sessionId: engineSessionId, cwd, workspacePath },
      { timeoutMs: 30_000, label: `ext/${method}` },
    )
    const { updates } = asRecord(answer)
    if (Array.isArray(updates)) return asRecords(updates)
  } catch (error) {
    // Everybody who follows the running turn would take the repeated updates for new ones.
    if (request.isTurnRunning) throw error
    request.debug(
      `Orvan loadSessionMessages extension unavailable; falling back to session/load for ${engineSessionId}: ${(error as Error).message}`,
    )
  }
  return repeatSession(request)
}

/** An engine without the method above repeats a session's updates whenever it loads the session. */
async function repeatSession(request: HistoryUpdatesRequest): Promise<LooseRecord[]> {
  const { connection, collectors, engineSessionId, cwd, mcpServers } = request
  const updates: LooseRecord[] = []
  collectors.set(engineSessionId, (update) => void updates.push(update))
  try {
    await connection.callAcp(
      'session/load',
      { sessionId: engineSessionId, cwd, mcpServers },
      { timeoutMs: 60_000 },
    )
    return updates
  } finally {
    collectors.delete(engineSessionId)
  }
}
