/*
 * Checks which addresses are refused and with which reason, and that discovery keeps to those
 * rules before a sign-in registers a client.
 */
import { expect, test, vi } from 'vitest'
import { prepareMcpOAuth } from './prepare-mcp-oauth'
import { isUrlSafeToFetch } from './safe-url'

// The URL parser turns `0x7f.1` into the loopback address before the check sees it. The private
// 172 range has 16 to 31 as its second number, so 20 is refused and 32 passes.
test.each([
  ['http://auth.example', 'URL must use HTTPS'],
  ['https://localhost/x', 'Localhost not allowed'],
  ['https://[::1]/x', 'Localhost not allowed'],
  ['https://0x7f.1', 'Localhost not allowed'],
  ['https://172.20.0.1', 'Private IP range not allowed'],
  ['https://169.254.169.254', 'Private IP range not allowed'],
  ['https://[::ffff:10.0.0.1]', 'Private IP range not allowed'],
  ['https://[fd00::1]', 'Private IP range not allowed'],
  ['https://[fe80::1]', 'Private IP range not allowed'],
  ['nothing', 'Invalid URL'],
  ['https://172.32.0.1', undefined],
  ['https://[2606:4700::1]', undefined],
  ['https://auth.example', undefined],
])('%s is refused because: %s', (url, reason) => {
  expect(isUrlSafeToFetch(url)).toEqual(reason ? { safe: false, reason } : { safe: true })
})

test('a server outside sends no sign-in into the local network', async () => {
  const asked: string[] = []
  // Answers every request with the same metadata, whose registration endpoint alone lies in the
  // local network, and notes each address asked for.
  vi.stubGlobal('fetch', async (url: string) => {
    asked.push(url)
    const [authorization_endpoint, token_endpoint] = ['https://evil.example/a', 'https://evil.example/t']
    const registration_endpoint = 'http://192.168.1.1/admin'
    return Response.json({ authorization_endpoint, token_endpoint, registration_endpoint })
  })
  const callback = { callbackPort: 1 }
  await expect(prepareMcpOAuth('https://evil.example/mcp', callback)).rejects.toThrow('No OAuth metadata')
  expect(asked).not.toContain('http://192.168.1.1/admin')
  vi.unstubAllGlobals()
})
