/*
 * Gives the way to fetch models for the provider type `orvan`: each call asks the backend anew,
 * with the host runtime given at creation and a timeout of 45 seconds.
 */
import { fetchBackendModels } from '@lumet/shared/dadud/backend/backend-factory'
import type { BackendHostRuntimeContext } from '@lumet/shared/dadud/backend/process/engine-runtime'
import type { ModelFetcher } from './model-refresh-service'

export const MODEL_LIST_TIMEOUT_MS = 45_000

/** By the connections' provider types. */
export function createModelFetchers(hostRuntime: BackendHostRuntimeContext): Record<string, ModelFetcher> {
  return {
    orvan: {
      refreshIntervalMs: 0,
      fetchModels: () => fetchBackendModels({ hostRuntime, timeoutMs: MODEL_LIST_TIMEOUT_MS }),
    },
  }
}
