import { expect, test } from 'vitest'
import { isUrlSafeToFetch } from './safe-url'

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
