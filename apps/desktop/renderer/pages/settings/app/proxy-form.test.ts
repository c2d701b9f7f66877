import { expect, test } from 'vitest'
import { validateProxyUrl } from './proxy-form'

test.each([
  ['  ', undefined],
  [' HTTP://proxy:3128 ', undefined],
  ['socks5://user:secret@proxy:1080', undefined],
  ['socks4://proxy:1080', 'proxyErrorProtocol'],
  ['proxy:3128', 'proxyErrorProtocol'],
  ['10.0.0.1:3128', 'proxyErrorFormat'],
  ['socks5:', 'proxyErrorFormat'],
])('the proxy address %j gives %s', (text, error) => expect(validateProxyUrl(text)).toBe(error))
