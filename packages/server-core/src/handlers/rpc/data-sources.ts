/*
 * Answers the windows' calls about data sources: storing them, binding one to a workspace or a
 * session, running SQL, and keeping the cloud key. Changes to the stored sources or cloud key also
 * rewrite the encrypted config. Creating, updating, deleting, binding, unbinding and choosing for
 * a session go through change, which then tells the other clients to reload. Binding writes the
 * workspace's choice first and brings its sessions into line afterwards. Calls that need a
 * password or key look it up here on the server.
 */
import { getWorkspaceByNameOrId } from '@lumet/shared/config/workspaces/workspace-registry'
import { getCredentialManager } from '@lumet/shared/credentials/credential-manager'
import { DATA_SOURCES } from '@lumet/shared/protocol/contracts/data-sources'
import type { RequestContext, RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import type {
  CloudAccessKey,
  TavrelDataSourceConfig,
  TavrelToolResult,
} from '@lumet/shared/warehouse/data-source-types'
import { testTavrelConnection } from '../../warehouse/connection-test'
import {
  createDataSource,
  deleteDataSource,
  getDataSourceWithPassword,
  loadDataSources,
  updateDataSource,
} from '../../warehouse/data-source-store'
import { writeEncryptedConfig } from '../../warehouse/encrypted-config'
import { refreshTavrelGuideContext } from '../../warehouse/guide-files'
import { buildAcpMcpServer } from '../../warehouse/server-launch'
import { runStoppable, stopRuns } from '../../warehouse/stoppable-runs'
import {
  callCloudTool,
  callOpenApi,
  executeConsoleSql,
  executeDataSourceSql,
  setTavrelMcpToolDeps,
  type AccessKeyPair,
} from '../../warehouse/warehouse-calls'
import {
  changeBindings,
  findShownDataSource,
  getBoundDataSource,
  loadBindings,
  syncTavrelSourceToWorkspace,
} from '../../warehouse/workspace-bindings'
import { getCallerWorkspaceId } from '../caller-workspace'
import type { HandlerDeps } from '../handler-deps'
import { makeOnce } from '../../transport/make-once'
import { registerHandlers } from '../register-handlers'

/** An input without a password means the stored one of the same connection. */
async function withStoredPassword(input: TavrelDataSourceConfig): Promise<TavrelDataSourceConfig> {
  // An empty string counts as no password, just like a missing one.
  if (input.password) return input
  // All four fields must be strictly equal, so a port given as text would not match one stored as
  // a number. The first match wins.
  const known = loadDataSources().find(
    ({ host, port, user, database }) =>
      host === input.host && port === input.port && user === input.user && database === input.database,
  )
  const password = known && (await getDataSourceWithPassword(known.id))?.password
  // A connection that isn't stored goes on with an empty password instead of failing here.
  return { ...input, password: password ?? '' }
}

/**
 * The secret itself stays on the server; windows learn only whether there is one.
 */
async function readCloudKey(): Promise<CloudAccessKey | null> {
  const stored = await getCredentialManager().getCloudCredentials()
  if (!stored) return null
  const { accessKeyId, accessKeySecret, regionId } = stored
  return { accessKeyId, regionId, hasAccessKeySecret: Boolean(accessKeySecret) }
}

/** The key of the whole installation, or the data source's own; never a mixture. */
async function findKeyPair(dataSourceId: string): Promise<AccessKeyPair | string> {
  // Gives the pair itself, or a string with the reason why there is none; callers tell them apart
  // by typeof.
  const source = await getDataSourceWithPassword(dataSourceId)
  if (!source) return 'Data source not found.'
  // Order is precedence: the installation's key wins when it is complete. If it has an accessKeyId
  // but no secret, it is passed over whole and the data source's own pair is tried.
  const pairs = [await getCredentialManager().getCloudCredentials(), source]
  const complete = pairs.find((pair) => pair?.accessKeyId && pair.accessKeySecret)
  return complete
    ? (complete as AccessKeyPair)
    : 'AccessKey not configured. Please set cloud credentials in Settings.'
}

const failure = (error: string): TavrelToolResult => ({ success: false, error })

export function registerTavrelDataSourcesHandlers(server: RpcServer, deps: HandlerDeps): void {
  const { sessionManager: sessions, platform } = deps
  const { logger } = platform
  setTavrelMcpToolDeps(deps)

  async function bind(workspaceId: string, dataSourceId: string) {
    // Both ids are checked before anything is written, so an unknown one leaves the binding as it
    // was. The workspace may be given by name, which is why the steps below use workspace.id.
    if (!loadDataSources().some(({ id }) => id === dataSourceId)) {
      throw new Error(`Data source not found: ${dataSourceId}`)
    }
    const workspace = getWorkspaceByNameOrId(workspaceId)
    if (!workspace) throw new Error(`Workspace not found: ${workspaceId}`)
    // Must be asked before the sync below stores the new binding, or a first bind could not be
    // told from a switch.
    const isFirst = !getBoundDataSource(workspace.id)
    syncTavrelSourceToWorkspace(workspace.id, dataSourceId)
    sessions.setWorkspaceExtraMcpServers(workspace.id, [await buildAcpMcpServer()])
    await sessions.adoptDataSource(workspace.id, dataSourceId)
    sessions.applyWorkspaceTavrelContext(workspace.id)
    logger.info(
      isFirst
        ? `Tavrel data source ${dataSourceId} bound to workspace ${workspace.id} (first bind, MCP server started)`
        : `Tavrel data source ${dataSourceId} switched for workspace ${workspace.id} (hot-reload, no restart)`,
    )
    return { success: true }
  }

  function unbind(workspaceId: string) {
    // Unlike bind, an unknown workspace is no error here: nothing is left to unbind, and the
    // answer is success.
    const workspace = getWorkspaceByNameOrId(workspaceId)
    if (workspace) {
      syncTavrelSourceToWorkspace(workspace.id, null)
      // Its agents keep the warehouse's server: a chat may have a data source of its own.
      sessions.applyWorkspaceTavrelContext(workspace.id)
      logger.info(`Tavrel data source unbound from workspace ${workspace.id}, agents restarted`)
    }
    return { success: true }
  }

  async function remove(id: string): Promise<void> {
    await deleteDataSource(id)
    await writeEncryptedConfig()
    // A data source may be bound to several workspaces. Their ids are collected into a list of
    // their own before the bindings change, because the sessions of each must be told afterwards.
    const bound = [...loadBindings()].filter(([, dataSourceId]) => dataSourceId === id).map(([name]) => name)
    // Without bindings no session context depends on the source, so the remaining steps are
    // skipped.
    if (bound.length === 0) return logger.info(`Tavrel data source deleted: ${id}`)
    changeBindings((bindings) => bound.forEach((workspaceId) => bindings.delete(workspaceId)))
    bound.forEach((workspaceId) => sessions.applyWorkspaceTavrelContext(workspaceId))
    logger.info(`Tavrel data source deleted: ${id}, unbound from ${bound.length} workspace(s)`)
  }

  /** The caller knows of its own changes. One that failed may be stored all the same. */
  async function change<T>({ clientId }: RequestContext, run: () => Promise<T> | T): Promise<T> {
    // With finally and no catch, the other clients are told even when run throws, and the caller
    // still receives the error.
    try {
      return await run()
    } finally {
      server.push(DATA_SOURCES.onTavrelDataSourcesChanged, { to: 'all', exclude: clientId })
    }
  }

  registerHandlers(server, DATA_SOURCES, {
    getTavrelDataSources: () => loadDataSources(),
    listTavrelDataSources: () => loadDataSources(),
    createTavrelDataSource: makeOnce(
      (ctx, input) =>
        change(ctx, async () => {
          // The password is filled in before storing, so a second entry for a known connection can
          // be created without typing it again.
          const record = await createDataSource(await withStoredPassword(input))
          await writeEncryptedConfig()
          logger.info(`Tavrel data source created: ${record.id} (${record.name})`)
          return record
        }),
      ({ id }) => loadDataSources().some((record) => record.id === id),
    ),
    updateTavrelDataSource: (ctx, id, changes) =>
      change(ctx, async () => {
        // Taken before the update, since tellOfMovedData compares the former record with the new
        // one.
        const former = loadDataSources().find((one) => one.id === id)
        const record = await updateDataSource(id, changes)
        // An unknown id gives null and skips the config and the sessions, though change still
        // notifies the other clients.
        if (!record || !former) return null
        logger.info(`Tavrel data source updated: ${id}`)
        await writeEncryptedConfig()
        sessions.tellOfMovedData(former, record)
        return record
      }),
    deleteTavrelDataSource: (ctx, id) => change(ctx, () => remove(id)),
    // Goes through the same password lookup as creation, so a stored connection can be tested from
    // a form that holds no password.
    testTavrelDataSource: async (_ctx, input) => testTavrelConnection(await withStoredPassword(input)),
    bindTavrelDataSource: (ctx, workspaceId, dataSourceId) =>
      change(ctx, () => bind(workspaceId, dataSourceId)),
    unbindTavrelDataSource: (ctx, workspaceId) => change(ctx, () => unbind(workspaceId)),
    getBoundTavrelDataSource: (_ctx, workspaceId) => findShownDataSource(workspaceId),
    setSessionDataSource: (ctx, workspaceId, sessionId, dataSourceId, database) =>
      change(ctx, async () => {
        refreshTavrelGuideContext(workspaceId)
        await sessions.setSessionDataSource(sessionId, dataSourceId, database)
        return { success: true }
      }),
    getSessionDataSource: (_ctx, sessionId) => sessions.getSessionDataSource(sessionId),
    // The run is filed under client and workspace, the same pair that stopTavrelSql passes to
    // stopRuns. One client's stop therefore names only its own runs in that workspace.
    executeTavrelSql: ({ clientId }, workspaceId, sql, database, dataSourceId) =>
      runStoppable(clientId, workspaceId, (signal) =>
        executeConsoleSql({ workspaceId, dataSourceId }, sql, database, signal),
      ),
    stopTavrelSql: ({ clientId }, workspaceId) => {
      stopRuns(clientId, workspaceId)
      return { success: true }
    },
    // The data source is named directly and needs no binding. A caller without a workspace is
    // allowed, and null becomes undefined for the call.
    executeTavrelSqlByDataSource: (ctx, dataSourceId, sql, database) =>
      loadDataSources().some(({ id }) => id === dataSourceId)
        ? executeDataSourceSql(getCallerWorkspaceId(ctx, deps) ?? undefined, dataSourceId, sql, database)
        : failure('Data source not found.'),
    callTavrelOpenApi: async (_ctx, dataSourceId, tool, args) => {
      const pair = await findKeyPair(dataSourceId)
      return typeof pair === 'string' ? failure(pair) : callOpenApi(tool, args ?? {}, pair)
    },
    getCloudCredentials: () => readCloudKey(),
    setCloudCredentials: async (_ctx, accessKeyId, secret, regionId) => {
      const credentials = getCredentialManager()
      // Read before the write, because an empty secret can mean "keep the stored one". With key A
      // and secret s stored, saving A with an empty secret keeps s, while saving B with an empty
      // secret stores an empty one.
      const stored = await credentials.getCloudCredentials()
      // Another key has another secret.
      const accessKeySecret = secret || (stored?.accessKeyId === accessKeyId && stored.accessKeySecret) || ''
      await credentials.setCloudCredentials({ accessKeyId, accessKeySecret, regionId })
      await writeEncryptedConfig()
      return { success: true }
    },
    deleteCloudCredentials: async () => {
      await getCredentialManager().deleteCloudCredentials()
      await writeEncryptedConfig()
      return { success: true }
    },
    callTavrelCloudTool: async (_ctx, tool, args) => {
      const pair = await getCredentialManager().getCloudCredentials()
      // A stored pair without an accessKeyId is treated like no pair at all. Unlike
      // callTavrelOpenApi, this never falls back to a data source's own key.
      return callCloudTool(tool, args ?? {}, pair?.accessKeyId ? pair : undefined)
    },
  })
}
