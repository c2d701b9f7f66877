/*
 * Turns the connection and model chosen for a session into a running agent's configuration, and
 * asks the engine which models it has. A context is resolved first, from the session's, the
 * workspace's or the default connection; the agent is then built from it together with the host's
 * runtime paths. Agents without a session take the same path with a connection slug. The
 * connection test is the model query with its result thrown away.
 */
import { errorText } from '@lumet/core/error-text'
import { getDefaultLlmConnection, getLlmConnection } from '../../config/connections/llm-connections'
import type { LlmConnection } from '../../config/config-types'
import type { DadudBackendConfig } from '../core/agent-types'
import { fetchOrvanModelsViaSharedAcp, type EngineModelList } from './settings/engine-model-list'
import { resolveBackendRuntimePaths, type BackendHostRuntimeContext } from './process/engine-runtime'
import { OrvanDadud } from './orvan-dadud'

/**
 * Half a minute, for callers that set no limit of their own.
 */
const MODEL_LIST_TIMEOUT_MS = 30_000

/** The session manager serves the sources of each session to the engine, and mirrors the engine's sessions. */
export const BACKEND_CAPABILITIES = { orvan: { needsHttpPoolServer: true, listsSessions: true } } as const

/** Stands in wherever no stored connection applies. */
const orvanConnectionFallback: LlmConnection = {
  slug: 'orvan-code',
  name: 'Orvan Code',
  providerType: 'orvan',
  authType: 'none',
  createdAt: 0,
}

export interface BackendContext {
  connection: LlmConnection
  provider: 'orvan'
  authType: 'none'
  /** Empty when neither the session nor its connection names one: then the engine chooses. */
  resolvedModel: string
  capabilities: (typeof BACKEND_CAPABILITIES)['orvan']
}

export function resolveSessionConnection(
  sessionConnectionSlug?: string,
  workspaceDefaultConnectionSlug?: string,
): LlmConnection {
  // Only the first slug that isn't empty is looked up. If the session names a connection that
  // isn't stored, the result is the fallback, not the workspace's default.
  const slug = sessionConnectionSlug || workspaceDefaultConnectionSlug || getDefaultLlmConnection()
  return (slug && getLlmConnection(slug)) || orvanConnectionFallback
}

/** Empty when neither the session nor its connection names one. */
export function resolveModelForProvider(
  _provider: BackendContext['provider'],
  sessionModel?: string,
  connection?: Pick<LlmConnection, 'defaultModel'>,
): string {
  // An empty string counts as no choice, so '' for the session and 'a' as the connection's default
  // give 'a'.
  return sessionModel || connection?.defaultModel || ''
}

export function resolveBackendContext(
  from: {
    sessionConnectionSlug?: string
    workspaceDefaultConnectionSlug?: string
    managedModel?: string
  } = {},
): BackendContext {
  const connection = resolveSessionConnection(from.sessionConnectionSlug, from.workspaceDefaultConnectionSlug)
  return {
    connection,
    provider: 'orvan',
    authType: 'none',
    resolvedModel: resolveModelForProvider('orvan', from.managedModel, connection),
    capabilities: BACKEND_CAPABILITIES.orvan,
  }
}

export function createBackend(config: DadudBackendConfig): OrvanDadud {
  return new OrvanDadud(config)
}

export function createConfigFromConnection(
  { slug, defaultModel }: LlmConnection,
  config: DadudBackendConfig,
): DadudBackendConfig {
  // The connection's slug replaces one already in `config`, but its default model only fills a
  // gap. An empty model becomes undefined.
  return { ...config, connectionSlug: slug, model: config.model || defaultModel || undefined }
}

export function createBackendFromResolvedContext(from: {
  context: BackendContext
  coreConfig: DadudBackendConfig
  hostRuntime: BackendHostRuntimeContext
}): OrvanDadud {
  const { orvanCliPath, nodeRuntimePath } = resolveBackendRuntimePaths(from.hostRuntime)
  const { connection, resolvedModel } = from.context
  // `resolvedModel` may already be the connection's default, and then it beats `coreConfig.model`:
  // with default 'a', no `managedModel` and 'b' in `coreConfig`, the agent runs 'a'. Whoever wants
  // 'b' has to pass it as `managedModel` when resolving the context. `runtime` comes last and
  // replaces that of `coreConfig` as a whole.
  return createBackend({
    ...createConfigFromConnection(connection, {
      ...from.coreConfig,
      model: resolvedModel || from.coreConfig.model,
    }),
    runtime: { paths: { orvanCli: orvanCliPath, node: nodeRuntimePath } },
  })
}

/** For agents that no session owns, such as those that make titles. */
export function createBackendFromConnection(
  connectionSlug: string,
  coreConfig: DadudBackendConfig,
  hostRuntime: BackendHostRuntimeContext,
): OrvanDadud {
  // An unknown slug is swapped for the fallback's, which keeps the user's default connection from
  // stepping in. The model goes in as `managedModel`, so that it wins over the connection's
  // default.
  const context = resolveBackendContext({
    sessionConnectionSlug: getLlmConnection(connectionSlug)?.slug ?? orvanConnectionFallback.slug,
    managedModel: coreConfig.model,
  })
  return createBackendFromResolvedContext({ context, coreConfig, hostRuntime })
}

/** Fails as the engine does. */
export async function fetchBackendModels(from: {
  hostRuntime: BackendHostRuntimeContext
  timeoutMs?: number
}): Promise<EngineModelList> {
  const { hostRuntime, timeoutMs = MODEL_LIST_TIMEOUT_MS } = from
  return fetchOrvanModelsViaSharedAcp({ hostRuntime, timeoutMs })
}

/**
 * `error` can only be read once `success` has been found false.
 */
export type BackendTestResult = { success: true } | { success: false; error: string }

/** Whether the engine starts and answers. */
export async function testBackendConnection(
  from: Parameters<typeof fetchBackendModels>[0],
): Promise<BackendTestResult> {
  try {
    // The await has to stay inside the try: without it the test would report success before the
    // engine has answered, and a failure would escape the catch.
    await fetchBackendModels(from)
    return { success: true }
  } catch (error) {
    return { success: false, error: errorText(error) }
  }
}

/** As above; a connection that works may have got other models since they were last asked for. */
export async function validateStoredBackendConnection(
  from: Parameters<typeof fetchBackendModels>[0],
): Promise<BackendTestResult & { shouldRefreshModels: boolean }> {
  const result = await testBackendConnection(from)
  // The list just fetched isn't handed on, so the caller is told to fetch it again. After a
  // failure there is nothing to refresh.
  return { ...result, shouldRefreshModels: result.success }
}
