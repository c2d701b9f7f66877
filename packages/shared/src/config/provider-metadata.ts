export interface ProviderMetadata {
  name: string
  dashboardUrl: string
}

const PROVIDER_METADATA = new Map<string, ProviderMetadata>([
  ['orvan', { name: 'Orvan Code', dashboardUrl: 'https://chat.orvan.example' }],
])

/** How the maker of the agent engine is shown to people. */
export function getProviderMetadata(providerType: string): ProviderMetadata | undefined {
  return PROVIDER_METADATA.get(providerType)
}
