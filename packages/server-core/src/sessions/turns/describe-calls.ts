import type { Message, ToolDisplayMeta } from '@lumet/shared/sessions/message-types'
import { loadDataSources } from '../../warehouse/data-source-store'
import type { ManagedSession } from '../managed-session'
import { nameArguments } from './argument-names'
import { describeEngineTool, describeQuery, resolveToolDisplayMeta } from './tool-display'

/** How a call of a session's agent is shown; a query by the data source that it asks. */
export async function describeCall(
  managed: ManagedSession,
  toolName: string,
  input: Record<string, unknown>,
  dataSourceId = findDataSource(managed, input),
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
  for (const message of messages) {
    const { toolName, toolInput = {} } = message
    if (!toolName || message.toolDisplayMeta) continue
    if (!toolName.startsWith('mcp__')) {
      message.toolDisplayMeta = describeEngineTool(toolName)
      continue
    }
    message.toolInput &&= nameArguments(managed, toolName, toolInput)
    const dataSourceId = findDataSource(managed, toolInput, message.timestamp)
    const key = `${toolName} ${dataSourceId}`
    if (!known.has(key)) known.set(key, await describeCall(managed, toolName, toolInput, dataSourceId))
    message.toolDisplayMeta = known.get(key)
  }
}

/** The data source that a call asked: the one that it names, or that of its session at that time. */
function findDataSource(
  { dataSourceId, formerDataSources = [] }: ManagedSession,
  { data_source_id: named }: Record<string, unknown>,
  time = Date.now(),
): string | undefined {
  if (typeof named === 'string' && named) return named
  return formerDataSources.find(({ until }) => time < until)?.id ?? dataSourceId
}
