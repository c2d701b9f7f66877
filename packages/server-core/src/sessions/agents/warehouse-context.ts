import { getSessionPath } from '@lumet/shared/sessions/session-folders'
import type { TavrelDataSourceRecord } from '@lumet/shared/warehouse/data-source-types'
import { composeCitationBlock, getSessionCitations } from '../../warehouse/citations'
import { loadDataSources } from '../../warehouse/data-source-store'
import { viewKnowledge } from '../../warehouse/knowledge-view'
import { renewCitations } from '../../warehouse/renew-citations'
import { buildAcpMcpServer } from '../../warehouse/server-launch'
import { TAVREL_TOOL_GUIDE } from '../../warehouse/tool-guide'
import { changeFields, saveAndTell } from '../edits/session-metadata'
import { applyEvent } from '../event-push'
import type { ManagedSession } from '../managed-session'
import { timeAfter } from '../message-clock'
import type { SessionContext } from '../session-context'
import { toMovedDataEvent } from '../turns/translate-agent-events'

/** What a session's agent is told beside the conversation; a workflow's own instructions stand last. */
export function composeTavrelSessionContext({ id, workspace, extraSystemPrompt }: ManagedSession): string {
  const { block } = composeCitationBlock(getSessionCitations(getSessionPath(workspace.rootPath, id)))
  return [TAVREL_TOOL_GUIDE, block, extraSystemPrompt].filter(Boolean).join('\n\n')
}

export const dataSourceOf = ({ workspace, dataSourceId, database }: ManagedSession) => ({
  workspaceId: workspace.id,
  dataSourceId,
  database,
})

/** Where the running turn asks, though the session may have another data source by now. */
export const dataSourceOfTurn = (managed: ManagedSession) => managed.turnDataSource ?? dataSourceOf(managed)

/**
 * Gives a new agent the warehouse's server, also before a data source is bound: the agent then knows its tools, which
 * ask to bind one. Without the server the session goes on.
 */
export async function giveWarehouseServer({ log }: SessionContext, managed: ManagedSession): Promise<void> {
  try {
    const server = await buildAcpMcpServer()
    managed.dadud?.setExtraMcpServers?.([server])
    log.info(`Injected TAVREL MCP server for session ${managed.id} (workspace ${managed.workspace.id})`)
  } catch (error) {
    log.warn(`Failed to inject TAVREL MCP server for session ${managed.id}:`, error)
  }
}

/** False for a session that is not live. The change holds from the next message on. */
export function applyTavrelSessionContext({ sessions, log }: SessionContext, sessionId: string): boolean {
  const managed = sessions.get(sessionId)
  if (!managed) return false
  try {
    managed.dadud?.setExtraSystemPrompt?.(composeTavrelSessionContext(managed))
  } catch (error) {
    log.warn(`Failed to change the agent of session ${sessionId}:`, error)
  }
  return true
}

/** Before each turn. Where the knowledge base can't be read, the turn goes on with what was read last. */
export async function renewSessionCitations(context: SessionContext, managed: ManagedSession): Promise<void> {
  try {
    const folder = getSessionPath(managed.workspace.rootPath, managed.id)
    const isChanged = await renewCitations(folder, viewKnowledge(managed.dataSourceId))
    if (isChanged) applyTavrelSessionContext(context, managed.id)
  } catch (error) {
    context.log.warn(`The passages pinned to session ${managed.id} can't be read anew:`, error)
  }
}

export function applyWorkspaceTavrelContext(context: SessionContext, workspaceId: string): void {
  for (const { id, workspace } of context.sessions.values()) {
    if (workspace.id === workspaceId) applyTavrelSessionContext(context, id)
  }
}

/** Without a database, a session on another data source asks that one's own. */
export async function setSessionDataSource(
  context: SessionContext,
  sessionId: string,
  dataSourceId: string,
  chosenDatabase?: string,
): Promise<void> {
  const managed = context.sessions.get(sessionId)
  if (!managed) return
  const { dataSourceId: former, formerDataSources = [] } = managed
  const isSwitch = former !== undefined && former !== dataSourceId
  const database = chosenDatabase ?? (isSwitch ? undefined : managed.database)
  const isOtherData = isSwitch || (former !== undefined && database !== managed.database)
  const until = timeAfter(managed.lastMessageAt)
  const change = isOtherData && {
    formerDataSources: [...formerDataSources, { id: former, database: managed.database, until }],
  }
  const undo = changeFields(managed, { dataSourceId, database, ...change })
  await saveAndTell(context, managed, undo, { type: 'data_source_changed', dataSourceId, database })
  await Promise.all([
    managed.dadud?.setSessionDataSourceId?.(dataSourceId),
    managed.dadud?.setSessionDatabase?.(database ?? ''),
  ])
  context.log.info(`Session ${sessionId} data source switched to ${dataSourceId}`)
}

/** Chats that have no data source, or none any more, go on with the one that the workspace gets. */
export async function adoptDataSource(
  context: SessionContext,
  workspaceId: string,
  dataSourceId: string,
): Promise<void> {
  const known = new Set(loadDataSources().map(({ id }) => id))
  for (const { id, workspace, dataSourceId: own } of context.sessions.values()) {
    if (workspace.id !== workspaceId || (own && known.has(own))) continue
    await setSessionDataSource(context, id, dataSourceId).catch((error: unknown) =>
      context.log.warn(`Failed to give session ${id} its data source:`, error),
    )
  }
}

const placeOf = ({ host, port, user, database }: TavrelDataSourceRecord, chosenDatabase?: string) =>
  [host, port, user, chosenDatabase || database].join(' ')

/** Says so in the chats that ask a changed data source right now: one answer may tell figures of two databases. */
export function tellOfMovedData(
  context: SessionContext,
  former: TavrelDataSourceRecord,
  now: TavrelDataSourceRecord,
): void {
  for (const managed of context.sessions.values()) {
    const asked = dataSourceOfTurn(managed)
    if (!managed.isProcessing || asked.dataSourceId !== now.id) continue
    if (placeOf(former, asked.database) !== placeOf(now, asked.database))
      applyEvent(context, managed, toMovedDataEvent(now.name))
  }
}

export function getSessionDataSource({ sessions }: SessionContext, sessionId: string): string | null {
  return sessions.get(sessionId)?.dataSourceId ?? null
}
