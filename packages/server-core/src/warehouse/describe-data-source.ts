import { isRecord } from '@lumet/core/is-record'
import type { TavrelDataSourceRecord } from '@lumet/shared/warehouse/data-source-types'
import { clearName } from '@lumet/shared/warehouse/short-place'
import { loadDataSources } from './data-source-store'
import { callTavrelMcpTool } from './warehouse-calls'

export interface SessionDataSource {
  workspaceId: string
  dataSourceId?: string
  /** In place of the data source's own. */
  database?: string
}

/** What the databases told last, by data source and its last change. */
const versions = new Map<string, string>()
/** Each turn has an object of its own. */
const askedFor = new WeakSet<SessionDataSource>()

const LATE_REPLICA =
  'a read replica, whose data may be behind: now() - pg_last_xact_replay_timestamp() tells how far at most'

const keyOf = ({ id, updatedAt }: TavrelDataSourceRecord) => `${id} ${updatedAt}`

const findSource = ({ dataSourceId }: SessionDataSource) =>
  loadDataSources().find(({ id }) => id === dataSourceId)

/**
 * Asks a turn's database for its version, so that later turns can name it; nobody has to wait for that. Each turn that uses
 * the database asks anew: after a failover, a replica that is behind may answer at the same address. Others don't: a
 * database that sleeps while nobody needs it would wake up for them.
 */
export async function learnVersion(turn: SessionDataSource): Promise<void> {
  const source = findSource(turn)
  if (!source || askedFor.has(turn)) return
  askedFor.add(turn)
  const args = { data_source_id: source.id }
  const answer = await callTavrelMcpTool(turn.workspaceId, 'get_instance_info', args)
  const { EngineVersion: version, DBInstanceMode: mode } =
    answer.success && isRecord(answer.result) ? answer.result : {}
  if (typeof version === 'string' && version)
    versions.set(keyOf(source), mode === 'read replica' ? `${version}, ${LATE_REPLICA}` : version)
}

/** Tells the model which data a session works on. */
export function describeDataSource(session: SessionDataSource): string {
  const source = findSource(session)
  if (!source) return '<data_source>None is bound to this session.</data_source>'
  const version = versions.get(keyOf(source))
  const database = session.database || source.database
  const facts = [
    `${JSON.stringify(clearName(source, loadDataSources()))}, a Tavrel warehouse (PostgreSQL-compatible${version ? `, version ${version}` : ''})`,
    `database ${JSON.stringify(database)}`,
    'read-only',
    // Colleagues may have changed a definition since.
    `semantic models as last synced in ${JSON.stringify(`~/.orvan/ontology/${source.modelFolder}/${database}`)} (get_domain_overview tells those of now)`,
  ]
  return `<data_source>${facts.join(', ')}</data_source>`
}
