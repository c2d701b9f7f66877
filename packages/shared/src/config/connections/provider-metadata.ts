export interface ProviderInfo {
  name: string
  /** Where a user sees the state of the account. */
  dashboardUrl: string
}

const PROVIDER_METADATA: Record<string, ProviderInfo> = {
  orvan: { name: 'Orvan Code', dashboardUrl: 'https://code.orvan.example' },
}

/** Who stands behind a connection's models, as people know it. */
export function getProviderMetadata(providerType: string): ProviderInfo | undefined {
  return Object.hasOwn(PROVIDER_METADATA, providerType) ? PROVIDER_METADATA[providerType] : undefined
}
