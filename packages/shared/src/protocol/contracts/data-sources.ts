/*
 * Declares the calls for keeping data sources, binding them and running SQL or tools on them, all
 * addressed to the workspace's server. A source can be bound to a workspace or set for one
 * session, and SQL can run through the workspace or straight on a source's id. The change push
 * carries no arguments, so a listener must fetch the list or the binding again.
 */
import type {
  CloudAccessKey,
  TavrelConnectionTestResult,
  TavrelDataSourceConfig,
  TavrelDataSourceRecord,
  TavrelToolResult,
} from '../../warehouse/data-source-types'
import type { SuccessResult } from '../app-requests'
import { call, push, unserved } from '../contract'

/**
 * Mind the order of the strings, since the compiler cannot catch a swap: `executeTavrelSql` has
 * `database` before `dataSourceId`, so naming only the source takes `executeTavrelSql('w1',
 * 'select 1', undefined, 'ds2')`, while `executeTavrelSqlByDataSource` wants the source first.
 * Updating a source and asking for a bound or session source may give null. `unserved` copies
 * channel and side but changes `kind`, which drops the method from `Handlers` and makes `invoke`
 * refuse it at compile time, while its signature stays known to pages.
 */
export const DATA_SOURCES = {
  getTavrelDataSources: call<() => Promise<TavrelDataSourceRecord[]>>('tavrel:dataSources:get'),
  listTavrelDataSources: call<() => Promise<TavrelDataSourceRecord[]>>('tavrel:dataSources:list'),
  createTavrelDataSource:
    call<(config: TavrelDataSourceConfig) => Promise<TavrelDataSourceRecord>>('tavrel:dataSources:create'),
  updateTavrelDataSource:
    call<(id: string, changes: Partial<TavrelDataSourceConfig>) => Promise<TavrelDataSourceRecord | null>>(
      'tavrel:dataSources:update',
    ),
  deleteTavrelDataSource: call<(id: string) => Promise<void>>('tavrel:dataSources:delete'),
  testTavrelDataSource:
    call<(config: TavrelDataSourceConfig) => Promise<TavrelConnectionTestResult>>('tavrel:dataSources:test'),
  bindTavrelDataSource:
    call<(workspaceId: string, dataSourceId: string) => Promise<SuccessResult>>('tavrel:dataSources:bind'),
  unbindTavrelDataSource: call<(workspaceId: string) => Promise<SuccessResult>>('tavrel:dataSources:unbind'),
  getBoundTavrelDataSource: call<(workspaceId: string) => Promise<TavrelDataSourceRecord | null>>(
    'tavrel:dataSources:getBound',
  ),
  setSessionDataSource: call<
    (
      workspaceId: string,
      sessionId: string,
      dataSourceId: string,
      database?: string,
    ) => Promise<SuccessResult>
  >('tavrel:dataSources:setSessionDataSource'),
  getSessionDataSource: call<(sessionId: string) => Promise<string | null>>(
    'tavrel:dataSources:getSessionDataSource',
  ),
  /** Without a data source, on the workspace's own. */
  executeTavrelSql: call<
    (workspaceId: string, sql: string, database?: string, dataSourceId?: string) => Promise<TavrelToolResult>
  >('tavrel:dataSources:executeSql'),
  /** Ends what the caller's consoles run for the workspace. */
  stopTavrelSql: call<(workspaceId: string) => Promise<SuccessResult>>('tavrel:dataSources:stopSql'),
  executeTavrelSqlByDataSource: call<
    (dataSourceId: string, sql: string, database?: string) => Promise<TavrelToolResult>
  >('tavrel:dataSources:executeSqlByDataSource'),
  /** A password never leaves the server. */
  getTavrelDataSourceWithPassword: unserved(
    call<(id: string) => Promise<TavrelDataSourceRecord>>('tavrel:dataSources:getWithPassword'),
  ),
  callTavrelOpenApi: call<
    (dataSourceId: string, tool: string, args?: Record<string, unknown>) => Promise<TavrelToolResult>
  >('tavrel:dataSources:callOpenApi'),
  getCloudCredentials: call<() => Promise<CloudAccessKey | null>>('tavrel:dataSources:getCloudCredentials'),
  setCloudCredentials: call<
    (accessKeyId: string, accessKeySecret: string, regionId: string) => Promise<SuccessResult>
  >('tavrel:dataSources:setCloudCredentials'),
  deleteCloudCredentials: call<() => Promise<SuccessResult>>('tavrel:dataSources:deleteCloudCredentials'),
  /** Somebody else has changed a data source, or which one a workspace has. */
  onTavrelDataSourcesChanged: push<[]>('tavrel:dataSources:changed'),
  callTavrelCloudTool: call<(tool: string, args: Record<string, unknown>) => Promise<TavrelToolResult>>(
    'tavrel:dataSources:callCloudTool',
  ),
}
