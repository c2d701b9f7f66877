/** One model of a provider, as the engine's settings keep it. */
export interface ProviderModel {
  id: string
  name?: string
  baseUrl?: string
}

export interface ProviderGroup {
  baseUrl: string
  label: string
  models: ProviderModel[]
}

/** The models that share an address belong to one provider. */
export function groupProviders(models: ProviderModel[]): ProviderGroup[] {
  const groups = new Map<string, ProviderGroup>()
  for (const model of models) {
    const { baseUrl = '' } = model
    const group = groups.get(baseUrl) ?? { baseUrl, label: nameProvider(baseUrl), models: [] }
    group.models.push(model)
    groups.set(baseUrl, group)
  }
  return [...groups.values()]
}

function nameProvider(baseUrl: string): string {
  if (baseUrl.includes('vantrel')) return 'Sevrano (Vantrel)'
  if (baseUrl.includes('tavrel') || baseUrl.includes('gateway')) return 'Tavrel AI Gateway'
  return baseUrl || 'Custom Provider'
}
