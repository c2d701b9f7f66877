import type { OrvanProviderSummary } from '@lumet/shared/dadud/core/engine-settings-types'
import type { TFunction } from 'i18next'

// The engine speaks English only, so those that it offers of itself have texts here.

export function getProviderName(t: TFunction, { id, label }: OrvanProviderSummary): string {
  return t(`providerConnect.providers.${id}.name`, { defaultValue: label })
}

export function getProviderDescription(t: TFunction, { id, description }: OrvanProviderSummary): string {
  return t(`providerConnect.providers.${id}.description`, { defaultValue: description ?? '' })
}
