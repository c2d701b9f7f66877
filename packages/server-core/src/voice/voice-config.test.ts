/*
 * Checks where dictation gets its address and key, how addresses are normalized, and which of them
 * count as the own network. Files, environment, clock and model are handed in as plain values, so
 * choosing credentials depends on nothing from the machine. The resolve helper turns success and
 * failure alike into one string to compare.
 */
import { expect, test } from 'vitest'
import { assertVoiceBaseUrlNetworkAllowed, isPrivateNetworkIp } from './endpoint-guard'
import { normalizeBaseUrl, resolveDesktopVoiceConfig } from './voice-config'

const NOW = 1_000_000

/**
 * The files are given as parsed values under their names; a name that isn't listed reads as
 * undefined, like a file that isn't there.
 */
function resolve(files: Record<string, unknown>, env: NodeJS.ProcessEnv = {}) {
  const config = resolveDesktopVoiceConfig({
    readOrvanJson: async (name) => files[name],
    env,
    now: () => NOW,
    getVoiceModel: () => 'm',
  })
  return config.then(
    ({ baseUrl, apiKey }) => `${apiKey} ${baseUrl}`,
    (error: Error) => error.message,
  )
}

const signIn = (expiry_date?: number) => ({
  'oauth_creds.json': { access_token: ' token ', expiry_date, resource_url: 'portal.example' },
})
/**
 * Only the third provider can win: the first is another service, and the second names no key.
 */
const settings = {
  'settings.json': {
    modelProviders: {
      openai: [
        { baseUrl: 'https://other.example/v1', envKey: 'KEY' },
        { baseUrl: 'https://vantrel.example/compatible-mode/v1' },
        { baseUrl: 'https://vantrel.example/compatible-mode/v1/', envKey: 'KEY' },
      ],
    },
    env: { KEY: 'from-file' },
  },
}
const env = { VANTREL_API_KEY: 'own', VANTREL_PROXY_BASE_URL: 'https://proxy.example' }

test('borrows the sign-in of the engine, its providers, or the environment, in this order', async () => {
  const ofSettings = 'from-file https://vantrel.example/compatible-mode/v1'
  expect(await resolve({ ...signIn(), ...settings }, env)).toBe('token https://portal.example/v1')
  // With 20 seconds left the token falls short of the 30 it needs, so the settings are next.
  expect(await resolve({ ...signIn(NOW + 20_000), ...settings }, env)).toBe(ofSettings)
  // A variable of the process wins over the one in the settings file.
  expect(await resolve(settings, { KEY: 'from-env' })).toBe(ofSettings.replace('from-file', 'from-env'))
  expect(await resolve(signIn(NOW), env)).toBe('own https://proxy.example/v1')
  expect(await resolve({}, { OPENAI_API_KEY: 'k', OPENAI_BASE_URL: 'http://127.0.0.1:1' })).toBe(
    'k http://127.0.0.1:1/v1',
  )
  // The settings suffice, so the missing OPENAI_BASE_URL is not noticed; without them it is an
  // error.
  expect(await resolve(settings, { OPENAI_API_KEY: 'k' })).toBe(ofSettings)
  expect(await resolve({}, { OPENAI_API_KEY: 'k' })).toContain('Set OPENAI_BASE_URL')
  expect(await resolve({})).toContain('needs a speech service')
  expect(await resolve({}, { ...env, VANTREL_PROXY_BASE_URL: 'http://proxy.example' })).toContain('https')
})

// The last row shows that "v1" must be a whole segment: "v1beta" doesn't count.
test.each([
  ['host.example', 'https://host.example/v1'],
  ['http://host.example:81//', 'http://host.example:81/v1'],
  ['https://host.example/a/v1/', 'https://host.example/a/v1'],
  ['https://host.example/v1beta', 'https://host.example/v1beta/v1'],
])('%s becomes %s', (raw, normal) => expect(normalizeBaseUrl(raw)).toBe(normal))

test('no address holds a password', () => {
  expect(() => normalizeBaseUrl('https://me:pw@host.example')).toThrow('embedded credentials')
})

test('tells addresses of the own network from others', () => {
  const inside =
    '10.0.0.1 172.16.0.1 172.31.255.255 192.168.1.1 169.254.1.1 100.64.0.1 100.127.255.255 0.0.0.0 :: fe80::1 febf::1 fc00::1 [fd00::1] ::ffff:10.0.0.1 ::ffff:a00:1'
  // Neighbours just past those ranges, and loopback, which this function doesn't count as private.
  const outside =
    '172.15.255.255 172.32.0.1 100.63.255.255 100.128.0.1 fec0::1 ::ffff:8.8.8.8 127.0.0.1 ::1 localhost host.example'
  expect(inside.split(' ').filter((address) => !isPrivateNetworkIp(address))).toEqual([])
  expect(outside.split(' ').filter(isPrivateNetworkIp)).toEqual([])
})

test('speech is not sent to a name that leads into the own network', async () => {
  const check = (...addresses: string[]) =>
    assertVoiceBaseUrlNetworkAllowed('https://host.example/v1', 'm', async () =>
      addresses.map((address) => ({ address })),
    )
  // One private address among several is enough for a refusal.
  await check('203.0.113.5')
  await expect(check('203.0.113.5', '10.0.0.1')).rejects.toThrow('resolved to a private-network address')
  await expect(assertVoiceBaseUrlNetworkAllowed('https://10.0.0.1/v1', 'm')).rejects.toThrow('baseUrl is a')
})
