/*
 * Pins down three things: which address is asked for what was typed, which text stands for an
 * error code, and what reaches the engine when a form is sent. The engine's two calls are mocks,
 * so the last test can check both their arguments and that nothing was asked too early.
 */
import { expect, test, vi } from 'vitest'
import {
  AI_GATEWAY_ID,
  connectProvider,
  describeProbeError,
  normalizeBaseUrl,
  startProviderForm,
} from './connect-provider'

// The second row loses both slashes first and then already ends in /v1, so nothing is added. In
// the last row the wide colon, dots and slashes turn plain, while the brackets in the path stay
// wide.
test.each([
  [AI_GATEWAY_ID, ' https://gate/tenant/ ', 'https://gate/tenant/v1'],
  [AI_GATEWAY_ID, 'https://gate/tenant/v1//', 'https://gate/tenant/v1'],
  ['another', 'https://host/x/', 'https://host/x'],
  ['another', 'http：//127。0。0。1：8000／模型（新）', 'http://127.0.0.1:8000/模型（新）'],
])('%s at "%s" is asked at %s', (provider, typed, url) => {
  expect(normalizeBaseUrl(typed, provider)).toBe(url)
})

test('an answer with a bad status is told with the status, and silence as an unreachable address', () => {
  expect(describeProbeError('unreachable:503')).toEqual({
    textKey: 'providerConnect.errors.endpointStatus',
    status: '503',
  })
  // Looks like a status code by its start, but has a text of its own.
  expect(describeProbeError('unreachable:certificate')).toEqual({
    textKey: 'providerConnect.errors.untrustedCertificate',
  })
  expect(describeProbeError('moved:https://host/v1')).toEqual({
    textKey: 'providerConnect.errors.endpointMoved',
    address: 'https://host/v1',
  })
  // A missing code counts as a network error.
  expect(describeProbeError(undefined)).toEqual({ textKey: 'providerConnect.errors.endpointUnreachable' })
})

test('only what is proven and set goes to the engine', async () => {
  const existingConfig = { apiKey: '••••', advancedConfig: { enableThinking: true, contextWindowSize: 200 } }
  const provider = { id: AI_GATEWAY_ID, label: 'Gateway', showAdvancedConfig: true, existingConfig }
  const stored = startProviderForm(provider)
  expect(stored).toMatchObject({ baseUrl: '', apiKey: '', enableThinking: true, contextWindow: '200' })

  const connectOrvanProvider = vi.fn(() => Promise.resolve({ success: true }))
  const modelIds = ['one', 'two']
  const api = {
    connectOrvanProvider,
    testOrvanProviderEndpoint: vi.fn(() => Promise.resolve({ success: true as const, modelIds })),
  }
  // Thinking switched off and a window of 0 both have to vanish, which leaves `advancedConfig` as
  // an empty object below. The invisible spaces around address and key have to go too.
  const typed = {
    ...stored,
    enableThinking: false,
    contextWindow: '0',
    baseUrl: 'https://gate\u200B',
    apiKey: '\u200B k \u200B',
  }
  // Has to run before the good attempt, since the next check relies on the probe not having been
  // called yet.
  expect(await connectProvider(api, provider, { ...typed, apiKey: ' ' })).toMatchObject({
    failure: { textKey: 'providerConnect.errors.apiKeyRequired' },
  })
  expect(api.testOrvanProviderEndpoint).not.toHaveBeenCalled()
  expect(await connectProvider(api, provider, typed)).toEqual({ connected: { success: true } })
  expect(connectOrvanProvider).toHaveBeenCalledWith({
    providerId: AI_GATEWAY_ID,
    protocol: '',
    baseUrl: 'https://gate/v1',
    apiKey: 'k',
    modelIds,
    scope: 'user',
    advancedConfig: {},
  })
})
