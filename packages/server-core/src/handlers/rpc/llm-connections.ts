/*
 * Manages the app's connection to the agent engine and, through the engine, the user's model
 * providers. Connecting a provider changes the engine's settings first; only if that succeeds is
 * the app's connection saved and made the default, its models refreshed and the sessions set up
 * anew. A new connection, a refresh and a removal of models all push the same notice to every
 * client. Connections are answered with the run-time state of their models attached, and provider
 * lists with their keys masked.
 */
import { errorText } from '@lumet/core/error-text'
import { setSetupDeferred } from '@lumet/shared/config/app-settings'
import { BRAND } from '@lumet/shared/config/branding'
import type { LlmConnection } from '@lumet/shared/config/config-types'
import { ORVAN_CODE_CONNECTION_SLUG } from '@lumet/shared/config/connections/connection-choice'
import { deleteLlmConnection } from '@lumet/shared/config/connections/connection-clean-up'
import {
  addLlmConnection,
  getDefaultLlmConnection,
  getLlmConnection,
  getLlmConnections,
  setDefaultLlmConnection,
  touchLlmConnection,
  updateLlmConnection,
} from '@lumet/shared/config/connections/llm-connections'
import { updateWorkspaceDefaults } from '@lumet/shared/config/workspaces/workspace-folder'
import { getWorkspaceOrThrow } from '@lumet/shared/config/workspaces/workspace-registry'
import { getCredentialManager } from '@lumet/shared/credentials/credential-manager'
import {
  testBackendConnection,
  validateStoredBackendConnection,
  type BackendTestResult,
} from '@lumet/shared/dadud/backend/backend-factory'
import { orvanSettingsViaAcp } from '@lumet/shared/dadud/backend/settings/engine-settings-client'
import type { OrvanProviderCatalog } from '@lumet/shared/dadud/core/engine-settings-types'
import { LLM_CONNECTIONS } from '@lumet/shared/protocol/contracts/llm-connections'
import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { readEngineModelEntries, removeEngineModelEntries } from '../../services/models/engine-model-entries'
import { MODEL_LIST_TIMEOUT_MS } from '../../services/models/model-fetchers'
import { checkProviderEndpoint } from '../../services/models/provider-endpoint'
import { getOrvanWorkspaceAcpOptions } from '../engine-call-options'
import { answerFailure, type SuccessAnswer } from '../failure-answer'
import type { HandlerDeps } from '../handler-deps'
import { registerHandlers } from '../register-handlers'
import { parseTestConnectionError } from './connection-test-error'
import { ensureConfiguration } from './setup-needs'

const NOT_FOUND: SuccessAnswer = { success: false, error: 'Connection not found' }

/**
 * The one connection to the agent engine, and the model providers behind it. Those live in the engine's own settings;
 * the app only tells the engine which to use.
 */
export function registerLlmConnectionsHandlers(server: RpcServer, deps: HandlerDeps): void {
  const { platform, models, sessionManager } = deps
  const { logger } = platform

  /** Every window shows the models, and the settings' watcher sees nothing of them. */
  const tellOfChange = () => server.push(LLM_CONNECTIONS.onLlmConnectionsChanged, { to: 'all' })

  // Used by both tests of the connection, the stored one and the one during set-up.
  const engine = { hostRuntime: platform, timeoutMs: MODEL_LIST_TIMEOUT_MS }

  // The log gets the error as it came, the client a reworded one: '403 authentication failed'
  // becomes 'Invalid API key'.
  const tell = (result: BackendTestResult): SuccessAnswer => {
    if (result.success) return { success: true }
    logger.error('Connection test failed:', result.error)
    return { success: false, error: parseTestConnectionError(result.error) }
  }

  const testStored = async (slug: string): Promise<SuccessAnswer> => {
    // The validation takes no slug, as there is one engine behind the connection. The slug only
    // tells which connection to touch and whose models to refresh.
    const result = await validateStoredBackendConnection(engine)
    if (result.success) touchLlmConnection(slug)
    if (result.shouldRefreshModels) {
      // Not awaited, so that the answer need not wait for the model list. The failure must
      // therefore be caught here, or it would be an unhandled rejection.
      models.refreshNow(slug).catch((error: unknown) => {
        logger.warn(`Orvan model refresh failed during validation: ${errorText(error)}`)
      })
    }
    return tell(result)
  }

  /** The engine has its provider: from now on the app works with it. */
  const useEngineConnection = async (occasion: string): Promise<void> => {
    const slug = ORVAN_CODE_CONNECTION_SLUG
    // The order counts: the configuration is ensured before anything is saved, and the connection
    // must exist before it can become the default. The deferral is withdrawn only when both have
    // worked, so a failure leaves it as it was.
    ensureConfiguration()
    saveConnection({ slug, name: BRAND.selfReferName })
    if (!setDefaultLlmConnection(slug)) throw new Error('Failed to save connection')
    setSetupDeferred(false)
    // A refresh that fails is only logged: the connection stands, and the sessions and windows
    // must still hear of it.
    try {
      await models.refreshNow(slug)
    } catch (error) {
      logger.warn(`Orvan model refresh after ${occasion} failed: ${errorText(error)}`)
    }
    // This and the notice come after the awaited refresh, so that whoever reacts to them can find
    // the new models.
    sessionManager.reinitializeAuth(slug)
    tellOfChange()
  }

  registerHandlers(server, LLM_CONNECTIONS, {
    listLlmConnections: () =>
      getLlmConnections().map((connection) => models.attachRuntimeModelState(connection)),
    listLlmConnectionsWithStatus: () => {
      // Read once for the whole list. In this answer isAuthenticated is always true: new
      // connections are added with authType 'none', and the keys lie with the engine.
      const defaultSlug = getDefaultLlmConnection()
      return getLlmConnections().map((connection) =>
        models.attachRuntimeModelState({
          ...connection,
          isAuthenticated: true,
          isDefault: connection.slug === defaultSlug,
        }),
      )
    },
    getLlmConnection: (_ctx, slug) => {
      const connection = getLlmConnection(slug)
      return connection ? models.attachRuntimeModelState(connection) : null
    },
    // No client gets a stored key.
    getLlmConnectionApiKey: () => null,
    saveLlmConnection: (_ctx, connection) =>
      answerFailure(logger, 'Failed to save Orvan connection', () => {
        // saveConnection throws when nothing was saved, so the success below needs no further
        // check.
        saveConnection(connection)
        return { success: true }
      }),
    deleteLlmConnection: (_ctx, slug) =>
      answerFailure(logger, 'Failed to delete Orvan connection', async () => {
        // If nothing was deleted, it ends here, and the models and credentials of that slug are
        // left alone.
        if (!deleteLlmConnection(slug)) return { success: false }
        models.stopConnection(slug)
        await getCredentialManager().deleteLlmCredentials(slug)
        return { success: true }
      }),
    // The slug must be looked up first, because the validation does not get it and could not
    // notice an unknown one.
    testLlmConnection: (_ctx, slug) => (getLlmConnection(slug) ? testStored(slug) : NOT_FOUND),
    setDefaultLlmConnection: (_ctx, slug) => (setDefaultLlmConnection(slug) ? { success: true } : NOT_FOUND),
    setWorkspaceDefaultLlmConnection: (_ctx, workspaceId, slug) =>
      answerFailure(logger, 'Failed to set the default connection of a workspace', () => {
        const { rootPath } = getWorkspaceOrThrow(workspaceId)
        // An empty slug is allowed and clears the workspace's default. One that is given must
        // belong to a known connection, or the workspace would point to nothing.
        if (slug && !getLlmConnection(slug)) return NOT_FOUND
        const isSaved = updateWorkspaceDefaults(rootPath, (defaults) => {
          if (slug) defaults.defaultLlmConnection = slug
          else delete defaults.defaultLlmConnection
        })
        return isSaved ? { success: true } : { success: false, error: 'Failed to load workspace config' }
      }),
    refreshLlmConnectionModels: (_ctx, slug) =>
      answerFailure(logger, `Failed to refresh Orvan models for ${slug}`, async () => {
        if (!getLlmConnection(slug)) return NOT_FOUND
        await models.refreshNow(slug)
        tellOfChange()
        return { success: true }
      }),

    setupLlmConnection: () =>
      answerFailure(logger, 'Failed to setup Orvan connection', async () => {
        await useEngineConnection('setup')
        return { success: true }
      }),
    // Unlike the test of a stored connection, this one touches no connection and refreshes no
    // models.
    testLlmConnectionSetup: async () => tell(await testBackendConnection(engine)),
    listOrvanProviders: async (ctx) =>
      withoutKeys(await orvanSettingsViaAcp(getOrvanWorkspaceAcpOptions(deps, ctx)).listProviders()),
    connectOrvanProvider: (ctx, params) =>
      answerFailure(logger, 'Failed to connect Orvan provider', async () => {
        // Hides the outer engine: this one is a settings client with the options of the caller's
        // workspace.
        const engine = orvanSettingsViaAcp(getOrvanWorkspaceAcpOptions(deps, ctx))
        // A provider is the user's, whichever workspace is open.
        const result = await engine.connectProvider({ ...params, scope: 'user' })
        // A refusal by the engine, as for a list without models, is handed on as it is and leaves
        // the app's connection unchanged.
        if (result.success) await useEngineConnection('provider connect')
        return result
      }),
    testOrvanProviderEndpoint: (_ctx, endpoint) => checkProviderEndpoint(endpoint),
    getModelProviders: () => {
      try {
        return { openai: readEngineModelEntries() }
      } catch (error) {
        // The list is empty here as well, so only the error tells settings that cannot be read
        // from settings without models.
        return { openai: [], error: `settings.json: ${errorText(error)}` }
      }
    },
    removeModelProvider: (_ctx, ...modelIds) =>
      answerFailure(logger, 'Failed to remove a model provider', () => {
        // The engine's settings go first: if this throws, the models that the app knows stay as
        // they were and no notice goes out.
        removeEngineModelEntries(modelIds)
        models.forgetModels(ORVAN_CODE_CONNECTION_SLUG, modelIds)
        tellOfChange()
        return { success: true }
      }),
  })
}

/**
 * Updates the connection if the slug is known and adds it otherwise. Without a slug it is the
 * engine's own connection, and an absent or empty name becomes the brand's, in an update as well.
 * For a new connection, providerType and authType stand after the caller's fields and so override
 * them.
 */
function saveConnection({ slug = ORVAN_CODE_CONNECTION_SLUG, ...fields }: Partial<LlmConnection>): void {
  const name = fields.name || BRAND.selfReferName
  const isSaved = getLlmConnection(slug)
    ? updateLlmConnection(slug, { ...fields, name })
    : addLlmConnection({ ...fields, slug, name, providerType: 'orvan', authType: 'none' })
  if (!isSaved) throw new Error('Failed to save connection')
}

/** A page only needs to see that there is a key. */
function withoutKeys({ providers }: OrvanProviderCatalog): OrvanProviderCatalog {
  // Builds copies and leaves the given catalog as it is. A provider without a key passes
  // unchanged, so the dots appear only where a key is stored.
  return {
    providers: providers.map((provider) => {
      const { existingConfig } = provider
      if (!existingConfig?.apiKey) return provider
      return { ...provider, existingConfig: { ...existingConfig, apiKey: '••••' } }
    }),
  }
}
