import { errorText } from '@lumet/core/error-text'
import { useAtomValue } from 'jotai'
import { useCallback, useEffect, useState } from 'react'
import { llmConnectionsAtom } from '@/atoms/window-state'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { requireSuccess } from '@/lib/require-success'
import { resolveDisplayModel } from '@/lib/display-model'
import { groupProviders, type ProviderGroup, type ProviderModel } from './provider-groups'

/** The connection to the engine with its models, and the providers that these come from. */
export function useModelSettings() {
  const { refreshLlmConnections } = useAppShellContext()
  const llmConnections = useAtomValue(llmConnectionsAtom)
  const [providerModels, setProviderModels] = useState<ProviderModel[]>()
  const [loadError, setLoadError] = useState<string>()
  const connection = llmConnections.find(({ providerType }) => providerType === 'orvan') ?? llmConnections[0]
  const models = connection?.models ?? []
  const defaultId = resolveDisplayModel(undefined, connection)
  const defaultModel = models.find(({ id }) => id === defaultId)

  const readProviders = useCallback(async () => {
    const { openai, error } = await window.desktopApi.getModelProviders()
    if (error) throw new Error(error)
    setProviderModels(openai)
    return openai
  }, [])
  const loadProviders = useCallback(() => {
    setLoadError(undefined)
    readProviders().catch((error: unknown) => setLoadError(errorText(error)))
  }, [readProviders])
  // Anew with the connections: another window may have connected or removed a provider.
  useEffect(loadProviders, [loadProviders, llmConnections])

  async function saveDefaultModel(defaultModel: string): Promise<void> {
    if (!connection) return
    const { isAuthenticated: _isAuthenticated, isDefault: _isDefault, ...stored } = connection
    await requireSuccess(window.desktopApi.saveLlmConnection({ ...stored, defaultModel }))
    await refreshLlmConnections()
  }

  /** Shows what is connected by now, and forgets a default that nobody offers any more. */
  async function reload(): Promise<void> {
    const offered = await readProviders()
    const stored = connection?.defaultModel
    if (stored && !offered.some(({ id }) => id === stored)) await saveDefaultModel('')
    else await refreshLlmConnections()
  }

  async function removeProvider(group: ProviderGroup): Promise<void> {
    try {
      await requireSuccess(window.desktopApi.removeModelProvider(...group.models.map(({ id }) => id)))
      if (connection) await window.desktopApi.refreshLlmConnectionModels(connection.slug)
    } finally {
      await reload()
    }
  }

  return {
    models,
    defaultModel,
    /** Nothing until they are read, nor when they cannot be. */
    providers: providerModels && groupProviders(providerModels),
    loadError,
    loadProviders,
    saveDefaultModel,
    removeProvider,
    reload,
  }
}
