import type { Message, ToolDisplayMeta } from '@lumet/shared/sessions/message-types'
import { loadDataSources } from '../../warehouse/data-source-store'
import { getSessionDataSource } from '../agents/warehouse-context'
import type { ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'
import { describeEngineTool, describeQuery, resolveToolDisplayMeta } from './tool-display'

/** How a call of a session's agent is shown; a query by the data source that it asks. */
export async function describeCall(
  context: SessionContext,
  managed: ManagedSession,
  toolName: string,
  input: Record<string, unknown>,
): Promise<ToolDisplayMeta | undefined> {
  return (
    describeQuery(toolName, getDataSourceName(context, managed)) ??
    (await resolveToolDisplayMeta(toolName, input, managed.workspace.rootPath))
  )
}

/**
 * The engine's history knows tools by their technical names only. Pictures for each command of its own tools would make
 * long histories slow.
 */
export async function describeServerCalls(
  context: SessionContext,
  managed: ManagedSession,
  messages: Message[],
): Promise<void> {
  const known = new Map<string, ToolDisplayMeta | undefined>()
  for (const message of messages) {
    const { toolName, toolInput = {} } = message
    if (!toolName || message.toolDisplayMeta) continue
    if (!toolName.startsWith('mcp__')) {
      message.toolDisplayMeta = describeEngineTool(toolName)
      continue
    }
    if (!known.has(toolName)) known.set(toolName, await describeCall(context, managed, toolName, toolInput))
    message.toolDisplayMeta = known.get(toolName)
  }
}

function getDataSourceName(context: SessionContext, managed: ManagedSession): string | undefined {
  const id = getSessionDataSource(context, managed.id)
  return loadDataSources().find((source) => source.id === id)?.name
}
