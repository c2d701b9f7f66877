/*
 * Types the requests that list, save, test and delete model connections, choose the default one,
 * and connect or remove providers. Stored connections are addressed by slug, while a provider
 * setup or an endpoint can be tried with values sent in the request itself. The change push
 * carries no data, so a listener has to fetch the list it shows again. Channels fall under three
 * prefixes, `LLM_Connection:`, `settings:` and `llm:`, so a channel can't be derived from its
 * method's name.
 */
import type { LlmConnection, LlmConnectionWithStatus } from '../../config/config-types'
import type {
  OrvanProviderCatalog,
  OrvanProviderConnectParams,
  OrvanProviderConnectResult,
} from '../../dadud/core/engine-settings-types'
import type { SuccessResult } from '../app-requests'
import { call, push } from '../contract'

/**
 * An empty list has two meanings: without `error` there are no providers, with it they couldn't be
 * read. A caller has to look at `error` before it takes the list as the answer.
 */
interface ModelProviders {
  openai: { id: string; name?: string; baseUrl?: string }[]
  /** Why they can't be read; the list is empty then. */
  error?: string
}

/**
 * `removeModelProvider` takes its ids as rest arguments, so an array has to be spread:
 * `removeModelProvider(...ids)` sends them in one call, whereas a loop over the ids would give up
 * the all-or-none rule. `getLlmConnectionApiKey` can only resolve to null by its type, so no
 * caller can count on reading a stored key back.
 */
export const LLM_CONNECTIONS = {
  listLlmConnections: call<() => Promise<LlmConnection[]>>('LLM_Connection:list'),
  listLlmConnectionsWithStatus: call<() => Promise<LlmConnectionWithStatus[]>>(
    'LLM_Connection:listWithStatus',
  ),
  getLlmConnection: call<(slug: string) => Promise<LlmConnection | null>>('LLM_Connection:get'),
  getLlmConnectionApiKey: call<(slug: string) => Promise<null>>('LLM_Connection:getApiKey'),
  saveLlmConnection: call<(connection: LlmConnection) => Promise<SuccessResult>>('LLM_Connection:save'),
  deleteLlmConnection: call<(slug: string) => Promise<SuccessResult>>('LLM_Connection:delete'),
  testLlmConnection: call<(slug: string) => Promise<SuccessResult>>('LLM_Connection:test'),
  setDefaultLlmConnection: call<(slug: string) => Promise<SuccessResult>>('LLM_Connection:setDefault'),
  setWorkspaceDefaultLlmConnection: call<(workspaceId: string, slug?: string) => Promise<SuccessResult>>(
    'LLM_Connection:setWorkspaceDefault',
  ),
  refreshLlmConnectionModels: call<(slug: string) => Promise<SuccessResult>>('LLM_Connection:refreshModels'),
  onLlmConnectionsChanged: push<[]>('LLM_Connection:changed'),
  setupLlmConnection: call<(setup: { slug: string }) => Promise<SuccessResult>>(
    'settings:setupLlmConnection',
  ),
  testLlmConnectionSetup: call<
    (setup: { provider: string; apiKey: string; model?: string }) => Promise<SuccessResult>
  >('settings:testLlmConnectionSetup'),
  listOrvanProviders: call<() => Promise<OrvanProviderCatalog>>('settings:listOrvanProviders'),
  connectOrvanProvider: call<(provider: OrvanProviderConnectParams) => Promise<OrvanProviderConnectResult>>(
    'settings:connectOrvanProvider',
  ),
  testOrvanProviderEndpoint: call<
    (endpoint: {
      /**
       * Sent together with the key, because this request names no stored connection from which
       * they could be looked up.
       */
      baseUrl: string
      apiKey: string
    }) => Promise<{ success: true; modelIds: string[] } | { success: false; error: string }>
  >('settings:testOrvanProviderEndpoint'),
  getModelProviders: call<() => Promise<ModelProviders>>('llm:get-model-providers'),
  /** All at once or none: a provider may offer hundreds. */
  removeModelProvider: call<(...modelIds: string[]) => Promise<SuccessResult>>('llm:remove-model-provider'),
}
