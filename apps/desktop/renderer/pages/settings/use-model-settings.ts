import { useCallback, useEffect, useState } from 'react'
import { useAtomValue } from 'jotai'
import { llmConnectionsAtom } from '@/atoms/window-state'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { groupProviders, type ProviderGroup, type ProviderModel } from './provider-groups'

/** The connection to the engine with its models, and the providers that these come from. */
export function useModelSettings() {
  const { refreshLlmConnections } = useAppShellContext()
  const llmConnections = useAtomValue(llmConnectionsAtom)
  const [providerModels, setProviderModels] = useState<ProviderModel[]>([])
  const connection = llmConnections.find(({ providerType }) => providerType === 'orvan') ?? llmConnections[0]
  const models = connection?.models ?? []
  const defaultModel = models.find(({ id }) => id === connection?.defaultModel) ?? models[0]

  const loadProviders = useCallback(async () => {
    const { openai } = await window.desktopApi.getModelProviders()
    setProviderModels(openai)
    return openai
  }, [])
  useEffect(() => {
    loadProviders().catch((error: unknown) => console.error('Failed to load the model providers:', error))
  }, [loadProviders])

  async function saveDefaultModel(defaultModel: string): Promise<void> {
    if (!connection) return
    await window.desktopApi.saveLlmConnection({ ...connection, defaultModel })
    await refreshLlmConnections()
  }

  /** Shows what is connected by now, and forgets a default that nobody offers any more. */
  async function reload(): Promise<void> {
    const offered = await loadProviders()
    const stored = connection?.defaultModel
    if (stored && !offered.some(({ id }) => id === stored)) await saveDefaultModel('')
    else await refreshLlmConnections()
  }

  async function removeProvider(group: ProviderGroup): Promise<void> {
    // One at a time: each reads the engine's settings as the last one left them.
    for (const { id } of group.models) await window.desktopApi.removeModelProvider(id)
    if (connection) await window.desktopApi.refreshLlmConnectionModels(connection.slug)
    await reload()
  }

  return {
    models,
    defaultModel,
    providers: groupProviders(providerModels),
    saveDefaultModel,
    removeProvider,
    reload,
  }
}
