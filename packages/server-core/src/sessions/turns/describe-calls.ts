import type { Message, ToolDisplayMeta } from '@lumet/shared/sessions/message-types'
import { loadDataSources } from '../../warehouse/data-source-store'
import { dataSourceOfTurn } from '../agents/warehouse-context'
import type { ManagedSession } from '../managed-session'
import { nameArguments } from './argument-names'
import { describeEngineTool, describeQuery, resolveToolDisplayMeta } from './tool-display'

/** How a call of a session's agent is shown; a query by the data source that it asks. */
export async function describeCall(
  managed: ManagedSession,
  toolName: string,
  input: Record<string, unknown>,
  dataSourceId = namedDataSource(input) ?? dataSourceOfTurn(managed).dataSourceId,
): Promise<ToolDisplayMeta | undefined> {
  return (
    describeQuery(toolName, loadDataSources().find(({ id }) => id === dataSourceId)?.name) ??
    (await resolveToolDisplayMeta(toolName, input, managed.workspace.rootPath))
  )
}

/**
 * The engine's history knows tools by their technical names only. Pictures for each command of its own tools would make
 * long histories slow.
 */
export async function describeServerCalls(managed: ManagedSession, messages: Message[]): Promise<void> {
  const known = new Map<string, ToolDisplayMeta | undefined>()
  let askedAt: number | undefined
  for (const message of messages) {
    const { role, timestamp, toolName, toolInput = {} } = message
    if (role === 'user') askedAt = timestamp
    if (!toolName || message.toolDisplayMeta) continue
    if (!toolName.startsWith('mcp__')) {
      message.toolDisplayMeta = describeEngineTool(toolName)
      continue
    }
    message.toolInput &&= nameArguments(managed, toolName, toolInput)
    const dataSourceId = namedDataSource(toolInput) ?? findDataSource(managed, askedAt ?? timestamp)
    const key = `${toolName} ${dataSourceId}`
    if (!known.has(key)) known.set(key, await describeCall(managed, toolName, toolInput, dataSourceId))
    message.toolDisplayMeta = known.get(key)
  }
}

const namedDataSource = ({ data_source_id: named }: Record<string, unknown>): string | undefined =>
  typeof named === 'string' && named ? named : undefined

/** The one of the session when a question was asked: its turn keeps to it. */
function findDataSource({ dataSourceId, formerDataSources = [] }: ManagedSession, askedAt: number) {
  return formerDataSources.find(({ until }) => askedAt < until)?.id ?? dataSourceId
}
