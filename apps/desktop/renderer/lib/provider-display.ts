import { getProviderMetadata } from '@lumet/shared/config/connections/provider-metadata'

export const getProviderDisplayName = (providerType: string): string =>
  getProviderMetadata(providerType)?.name ?? providerType

/** None has a picture of its own: pages draw a symbol. */
export const getProviderIcon = (_providerType: string): string | undefined => undefined
