/*
 * Turns what a user typed into a provider connection. A form starts from the stored choices, and
 * `connectProvider` then cleans its address and key, probes the endpoint with them and passes the
 * models found on to the engine. Both calls get the same cleaned values, so what is connected is
 * what was probed. Refusals and errors of the two calls come back as a `ConnectFailure` rather
 * than being thrown.
 */
import { toPlainAddress } from '@lumet/core/half-width'
import { trimPasted } from '@lumet/core/trim-pasted'
import type {
  OrvanProviderConnectResult,
  OrvanProviderSummary,
} from '@lumet/shared/dadud/core/engine-settings-types'
import type { DesktopApi } from '../../../transport/desktop-api'

/** The gateway of the warehouse, whose address users know without its version. */
export const AI_GATEWAY_ID = 'tavrel-ai-gateway'

export interface ProviderFormData {
  protocol: string
  baseUrl: string
  apiKey: string
  enableThinking: boolean
  /**
   * The text as typed; it becomes a number when the form is sent.
   */
  contextWindow: string
}

/** A failure as the form shows it: a text's key, or a text that came from the server. */
export type ConnectFailure = { textKey: string; status?: string; address?: string } | { text: string }

/**
 * Narrowed to the two calls in use, so a test can pass a pair of mocks.
 */
type Api = Pick<DesktopApi, 'testOrvanProviderEndpoint' | 'connectOrvanProvider'>

/** What is stored prefills the choices, but never the address or the key. */
export function startProviderForm(provider: OrvanProviderSummary): ProviderFormData {
  const { protocol, advancedConfig } = provider.existingConfig ?? {}
  const contextWindow = advancedConfig?.contextWindowSize
  // The protocol is the stored one, else the first option offered, else the provider's own. A
  // stored window of 200 becomes '200', as the field holds text.
  return {
    protocol: protocol ?? getProtocolOptions(provider)[0] ?? provider.protocol ?? '',
    baseUrl: '',
    apiKey: '',
    enableThinking: advancedConfig?.enableThinking === true,
    contextWindow: typeof contextWindow === 'number' ? String(contextWindow) : '',
  }
}

export function getProtocolOptions({ protocolOptions = [] }: OrvanProviderSummary): string[] {
  return protocolOptions.filter((option): option is string => typeof option === 'string')
}

/** Asks the endpoint for its models, which proves address and key, and has the engine use them all. */
export async function connectProvider(
  api: Api,
  provider: OrvanProviderSummary,
  form: ProviderFormData,
): Promise<{ connected: OrvanProviderConnectResult } | { failure: ConnectFailure }> {
  const fail = (textKey: string) => ({ failure: { textKey } })
  // An address set by the provider wins over the one in the form.
  const typedUrl = typeof provider.baseUrl === 'string' ? provider.baseUrl : form.baseUrl
  const apiKey = trimPasted(form.apiKey)
  if (!typedUrl.trim()) return fail('providerConnect.errors.baseUrlRequired')
  if (!apiKey) return fail('providerConnect.errors.apiKeyRequired')

  const baseUrl = normalizeBaseUrl(typedUrl, provider.id)
  try {
    // The probe has to come first: its models are what gets connected, and a refused key or an
    // empty list ends here before the engine is told anything.
    const probe = await api.testOrvanProviderEndpoint({ baseUrl, apiKey })
    if (!probe.success) return { failure: describeProbeError(probe.error) }
    if (probe.modelIds.length === 0) return fail('providerConnect.errors.noModels')
    const result = await api.connectOrvanProvider({
      providerId: provider.id,
      protocol: form.protocol,
      baseUrl,
      apiKey,
      modelIds: probe.modelIds,
      scope: 'user',
      ...(provider.showAdvancedConfig && { advancedConfig: readAdvancedConfig(form) }),
    })
    if (result.success) return { connected: result }
    return result.error ? { failure: { text: result.error } } : fail('providerConnect.errors.connectFailed')
  } catch (error) {
    const { message } = error as Error
    return message ? { failure: { text: message } } : fail('providerConnect.errors.connectFailed')
  }
}

export function normalizeBaseUrl(typed: string, providerId: string): string {
  const url = toPlainAddress(typed).replace(/\/+$/, '')
  return providerId === AI_GATEWAY_ID && !url.endsWith('/v1') ? `${url}/v1` : url
}

/**
 * From the engine's code to the last part of the text's key.
 */
const PROBE_ERRORS: Record<string, string> = {
  invalidApiKey: 'invalidApiKey',
  noModels: 'noModels',
  timeout: 'endpointTimeout',
  networkError: 'endpointUnreachable',
  'unreachable:certificate': 'untrustedCertificate',
}

const MOVED = 'moved:'

/** Any other code ends in the status that the endpoint answered with. */
export function describeProbeError(code = 'networkError'): ConnectFailure {
  // Whole codes are looked up first, or 'unreachable:certificate' would show "certificate" as a
  // status.
  const known = PROBE_ERRORS[code]
  if (known) return { textKey: `providerConnect.errors.${known}` }
  // Cut by length and not split at colons, since the address has colons of its own.
  if (code.startsWith(MOVED))
    return { textKey: 'providerConnect.errors.endpointMoved', address: code.slice(MOVED.length) }
  // 'unreachable:503' gives '503'.
  return { textKey: 'providerConnect.errors.endpointStatus', status: code.split(':')[1] ?? '' }
}

function readAdvancedConfig({ enableThinking, contextWindow }: ProviderFormData) {
  // '200' gives 200. Blank text gives 0 and letters give NaN, and both leave the setting out
  // instead of sending it.
  const contextWindowSize = Number(contextWindow)
  return {
    ...(enableThinking && { enableThinking }),
    ...(Number.isFinite(contextWindowSize) && contextWindowSize > 0 && { contextWindowSize }),
  }
}
