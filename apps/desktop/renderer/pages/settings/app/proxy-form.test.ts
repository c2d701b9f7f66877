import { expect, test } from 'vitest'
import { toNetworkProxySettings, validateProxyUrl } from './proxy-form'

test.each([
  ['  ', undefined],
  [' HTTP://proxy:3128 ', undefined],
  ['socks5://user:secret@proxy:1080', undefined],
  ['socks4://proxy:1080', 'proxyErrorProtocol'],
  ['proxy:3128', 'proxyErrorProtocol'],
  ['10.0.0.1:3128', 'proxyErrorFormat'],
  ['socks5:', 'proxyErrorFormat'],
])('the proxy address %j gives %s', (text, error) => expect(validateProxyUrl(text)).toBe(error))

test('a login is taken as it is typed, or as an address has it', () => {
  const form = {
    enabled: true,
    httpProxy: 'http://SHOP\\ann:50%/锁@b%40@proxy:1/',
    httpsProxy: '',
    noProxy: '',
  }
  expect(toNetworkProxySettings(form).httpProxy).toBe('http://SHOP%5Cann:50%25%2F%E9%94%81@b%40@proxy:1/')
  expect(validateProxyUrl(form.httpProxy)).toBeUndefined()
})
