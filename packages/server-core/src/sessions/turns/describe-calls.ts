import type { Message, ToolDisplayMeta } from '@lumet/shared/sessions/message-types'
import type { FormerPlace } from '@lumet/shared/warehouse/data-source-types'
import { clearName } from '@lumet/shared/warehouse/short-place'
import { loadDataSources } from '../../warehouse/data-source-store'
import { dataSourceOfTurn } from '../agents/warehouse-context'
import type { ManagedSession } from '../managed-session'
import { nameArguments } from './argument-names'
import { describeEngineTool, describeQuery, resolveToolDisplayMeta } from './tool-display'

interface AskedData {
  dataSourceId?: string
  /** In place of the data source's own. */
  database?: string
  /** Where the data source led then, if it leads elsewhere now. */
  formerPlace?: FormerPlace
}

/** How a call of a session's agent is shown; a query by the data that it asks. */
export async function describeCall(
  managed: ManagedSession,
  toolName: string,
  input: Record<string, unknown>,
  asked = findAskedData(input, dataSourceOfTurn(managed)),
): Promise<ToolDisplayMeta | undefined> {
  return (
    describeQuery(toolName, nameData(asked)) ??
    (await resolveToolDisplayMeta(toolName, input, managed.workspace.rootPath))
  )
}

/**
 * The engine's history knows tools by their technical names only. Pictures for each command of its own tools would make
 * long histories slow.
 */
export async function describeServerCalls(managed: ManagedSession, messages: Message[]): Promise<void> {
  const known = new Map<string, ToolDisplayMeta | undefined>()
  const sources = loadDataSources()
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
    const asked = findAskedData(toolInput, findDataOfTurn(managed, askedAt ?? timestamp))
    const places = sources.find(({ id }) => id === asked.dataSourceId)?.formerPlaces
    asked.formerPlace = places?.find(({ until }) => timestamp < until)
    const key = JSON.stringify([toolName, asked])
    if (!known.has(key)) known.set(key, await describeCall(managed, toolName, toolInput, asked))
    message.toolDisplayMeta = known.get(key)
  }
}

const textOf = (value: unknown) => (typeof value === 'string' && value ? value : undefined)

/** A call may name another data source or database than its turn has. */
function findAskedData(input: Record<string, unknown>, turn: AskedData): AskedData {
  const dataSourceId = textOf(input.data_source_id) ?? turn.dataSourceId
  const usual = dataSourceId === turn.dataSourceId ? turn.database : undefined
  return { dataSourceId, database: textOf(input.database) ?? usual }
}

/** With the database, unless it is the one that the data source has anyway. */
function nameData({ dataSourceId, database, formerPlace }: AskedData): string | undefined {
  const sources = loadDataSources()
  const known = sources.find(({ id }) => id === dataSourceId)
  if (!known) return undefined
  // As one of its own, it is told from what has its name now.
  const source = formerPlace ? { ...formerPlace, id: `former ${known.id}` } : known
  const name = clearName(source, sources)
  return database && database !== source.database ? `${name} / ${database}` : name
}

/** That of the session when a question was asked: its turn keeps to it. */
function findDataOfTurn(managed: ManagedSession, askedAt: number): AskedData {
  const former = managed.formerDataSources?.find(({ until }) => askedAt < until)
  return former ? { dataSourceId: former.id, database: former.database } : managed
}
