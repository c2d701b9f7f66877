import { getDefaultLlmConnection, getLlmConnection } from '../../config/connections/llm-connections'
import type { LlmConnection } from '../../config/config-types'
import type { DadudBackendConfig } from '../core/agent-types'
import { fetchOrvanModelsViaSharedAcp, type EngineModelList } from './settings/engine-model-list'
import { resolveBackendRuntimePaths, type BackendHostRuntimeContext } from './process/engine-runtime'
import { OrvanDadud } from './orvan-dadud'

const MODEL_LIST_TIMEOUT_MS = 30_000

/** The session manager serves the sources of each session to the engine, and mirrors the engine's sessions. */
const BACKEND_CAPABILITIES = { orvan: { needsHttpPoolServer: true, listsSessions: true } } as const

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
  const slug = sessionConnectionSlug || workspaceDefaultConnectionSlug || getDefaultLlmConnection()
  return (slug && getLlmConnection(slug)) || orvanConnectionFallback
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
    resolvedModel: from.managedModel || connection.defaultModel || '',
    capabilities: BACKEND_CAPABILITIES.orvan,
  }
}

export function createBackendFromResolvedContext(from: {
  context: BackendContext
  coreConfig: DadudBackendConfig
  hostRuntime: BackendHostRuntimeContext
}): OrvanDadud {
  const { orvanCliPath, nodeRuntimePath } = resolveBackendRuntimePaths(from.hostRuntime)
  return new OrvanDadud({
    ...from.coreConfig,
    model: from.context.resolvedModel || from.coreConfig.model,
    connectionSlug: from.context.connection.slug,
    runtime: { paths: { orvanCli: orvanCliPath, node: nodeRuntimePath } },
  })
}

/** For agents that no session owns, such as those that make titles. */
export function createBackendFromConnection(
  connectionSlug: string,
  coreConfig: DadudBackendConfig,
  hostRuntime: BackendHostRuntimeContext,
): OrvanDadud {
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
