import type { SessionOperations } from '@lumet/server-core/sessions/session-operations'
import { invokeChunked } from '@lumet/server-core/transport/chunked-call'
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { getWorkspaceByNameOrId } from '@lumet/shared/config/workspaces/workspace-registry'
import { invoke } from '@lumet/shared/protocol/contract'
import { SESSIONS } from '@lumet/shared/protocol/contracts/sessions'
import type { SessionBundle } from '@lumet/shared/sessions/session-types'
import type { TransferredSession } from '../../transport/desktop-api'
import { mainLog } from '../logs/main-log'
import { withRemoteServer } from './connect-to-remote'

/** As long as a server works on a call: a slow import that is tried twice would make two sessions. */
const REQUEST_TIMEOUT_MS = 150_000

export interface SessionTransfer {
  sessionId: string
  sourceWorkspaceId: string | null
  targetWorkspaceId: string
  onProgress: (chunkSent: number, chunkTotal: number) => void
}

/** Copies a session into a workspace of another server, where it gets an id of its own. */
export async function transferSession(
  localSessions: SessionOperations,
  { sessionId, sourceWorkspaceId, targetWorkspaceId, onProgress }: SessionTransfer,
): Promise<TransferredSession> {
  const target = getWorkspaceByNameOrId(targetWorkspaceId)?.remoteServer
  if (!target) throw new Error(`Workspace ${targetWorkspaceId} has no remote server`)
  if (!sourceWorkspaceId) throw new Error('Unable to resolve source workspace for transfer')
  const source = getWorkspaceByNameOrId(sourceWorkspaceId)
  if (!source) throw new Error(`Source workspace ${sourceWorkspaceId} not found`)

  const bundle = await exportBundle(localSessions, source, sessionId)
  mainLog.info(`[Transfer] Moving session ${sessionId} to ${target.url}`)
  const channel = SESSIONS.importSession.channel
  const args = [target.remoteWorkspaceId, bundle, 'fork']
  // Also for a small one: when the line is cut at the end, only such a call still gets its answer.
  return withRemoteServer(connectionTo(target), async (client) => {
    const imported = await invokeChunked({ client, channel, args, largeArgIndex: 1, onProgress })
    return imported as TransferredSession
  })
}

interface Exporter {
  exportSession(): Promise<SessionBundle | null>
  summarize(): Promise<{ summary?: string } | null>
}

async function exportBundle(
  localSessions: SessionOperations,
  { id, remoteServer }: Workspace,
  sessionId: string,
): Promise<SessionBundle> {
  if (!remoteServer) {
    return exportWithSummary(sessionId, {
      exportSession: () => localSessions.exportSession(sessionId, id),
      summarize: () => localSessions.exportRemoteSessionTransfer(sessionId, id),
    })
  }
  return withRemoteServer(connectionTo(remoteServer), (client) =>
    exportWithSummary(sessionId, {
      exportSession: () => invoke(client, SESSIONS.exportSession, sessionId),
      summarize: () => invoke(client, SESSIONS.exportRemoteSessionTransfer, sessionId),
    }),
  )
}

/** The summary tells the new session's agent what was said so far. */
async function exportWithSummary(sessionId: string, exporter: Exporter): Promise<SessionBundle> {
  const bundle = await exporter.exportSession()
  if (!bundle) throw new Error(`Failed to export session ${sessionId}`)
  try {
    const summary = (await exporter.summarize())?.summary
    if (summary) {
      Object.assign(bundle.session.header, {
        transferredSessionSummary: summary,
        transferredSessionSummaryApplied: false,
      })
    }
  } catch (error) {
    mainLog.warn('[Transfer] Summary generation failed:', error)
  }
  return bundle
}

function connectionTo({ url, token, remoteWorkspaceId }: NonNullable<Workspace['remoteServer']>) {
  return { url, token, workspaceId: remoteWorkspaceId, requestTimeout: REQUEST_TIMEOUT_MS }
}
