/*
 * Checks that a refresh is tried again with the secret in the header once the form was refused.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { refreshTokens } from './code-exchange'

afterEach(() => vi.unstubAllGlobals())

test('a secret that a server refuses in the form goes into the header', async () => {
  // The colon in s:1 is encoded, as a bare one would look like the separator. The secret must also
  // be gone from the form.
  vi.stubGlobal('fetch', async (_url: string, { headers, body }: RequestInit) =>
    new Headers(headers).get('authorization') === `Basic ${btoa('me:s%3A1')}` &&
    !(body as URLSearchParams).has('client_secret')
      ? Response.json({ access_token: 'new' })
      : Response.json({ error: 'invalid_client' }, { status: 401 }),
  )
  const grant = { tokenEndpoint: 'https://login.example/t', refreshToken: 'old', clientId: 'me' }
  expect(await refreshTokens({ ...grant, clientSecret: 's:1', provider: 'generic' })).toEqual({
    accessToken: 'new',
    tokenOrigin: 'https://login.example',
  })
})
