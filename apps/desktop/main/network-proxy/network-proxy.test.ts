/*
 * Checks the rules for going direct, then the proxy settings with real local servers in the place
 * of site, proxy and model. Names ending in .test do not resolve, so a request to one can succeed
 * only through the proxy. The last test starts an agent before the proxy is set and expects its
 * next prompt to arrive through it.
 */
import { createServer, request as sendRequest, type IncomingMessage, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { homedir } from 'node:os'
import { expect, test } from 'vitest'
import { getNetworkProxySettings, setNetworkProxySettings } from '@lumet/shared/config/app-settings'
import { createEmptyConfig, saveConfig } from '@lumet/shared/config/global-config'
import {
  acquireSharedOrvanAcpProcess,
  buildOrvanAcpSpawnCommand,
} from '@lumet/shared/dadud/backend/process/shared-engine-process'
import { buildEngineProgram, writeEngineSettings } from '../../../../tests/engine-program'
import { startModelEndpoint } from '../../../../tests/model-endpoint/model-endpoint'
import { createFakeShell } from '../fixtures/fake-shell'
import { applyConfiguredProxySettings, updateConfiguredProxySettings } from './network-proxy'
import { parseNoProxyRules, shouldBypassProxy } from './no-proxy-rules'

// A rule covers its host and the names below it, so 'intranet' takes api.intranet but not
// notintranet. A port in the rule is compared with the default one where the address names none:
// 443 fits https and not http. An entry with a bad port matches nothing, and '.*' is no wildcard.
test.each([
  ['localhost, intranet', 'http://api.intranet:3000', true],
  ['intranet', 'http://notintranet', false],
  ['.IntraNet', 'http://intranet', true],
  ['intranet:443', 'https://intranet', true],
  ['intranet:443', 'http://intranet', false],
  ['[::1]', 'http://[::1]:3000', true],
  ['[::1]:3000', 'http://[::1]:3001', false],
  ['[::1]:abc', 'http://[::1]:3000', false],
  ['intranet:443abc', 'https://intranet', false],
  ['*', 'http://anywhere', true],
  ['.*', 'http://anywhere', false],
  [' , ', 'http://anywhere', false],
])('with %j in the list, %s goes direct: %s', (list, url, expected) => {
  expect(shouldBypassProxy(url, parseNoProxyRules(list))).toBe(expected)
})

async function listen(server: Server): Promise<string> {
  // Port 0 lets the system choose a free one, which is known only after listening has begun.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}

test('requests go through the proxy while it is on, and a bad address changes nothing', async () => {
  // Starts from empty settings, so that what is read back below was stored by this test.
  saveConfig(createEmptyConfig())
  const { shell } = createFakeShell()
  const site = createServer((_request, response) => response.end('site'))
  const url = await listen(site)
  const asked: string[] = []
  const refuse = ({ url }: IncomingMessage) => void asked.push(url!)
  const proxy = createServer((request, response) => {
    refuse(request)
    response.writeHead(502).end()
  })
  // Node announces a request for a tunnel with this event instead of calling the request handler.
  // The https request takes this way, through the HTTP proxy, since no other is set.
  proxy.on('connect', (request, socket) => {
    refuse(request)
    socket.end('HTTP/1.1 502 Bad Gateway\r\n\r\n')
  })
  const httpProxy = await listen(proxy)

  await updateConfiguredProxySettings(shell, { enabled: true, httpProxy })
  // Only the proxy answers with 502, so the status shows which way the request took.
  expect((await fetch('http://site.test')).status).toBe(502)
  expect(await (await fetch(url)).text()).toBe('site')
  await expect(fetch('https://site.test')).rejects.toThrow()
  // Not every proxy makes a tunnel where nothing is encrypted.
  expect(asked).toEqual(['http://site.test/', 'site.test:443'])
  await expect(
    updateConfiguredProxySettings(shell, { enabled: true, httpProxy: 'no address' }),
  ).rejects.toThrow()
  expect(getNetworkProxySettings()).toEqual({ enabled: true, httpProxy })
  await updateConfiguredProxySettings(shell, { enabled: true, httpProxy, noProxy: 'site.test' })
  // Now the name is in the list, so the request goes direct and fails because the name can not be
  // found.
  await expect(fetch('http://site.test')).rejects.toThrow()

  // Stores the bad address without the check that an update makes, as a damaged config would.
  // Applying it must not throw.
  setNetworkProxySettings({ enabled: true, httpProxy: 'no address' })
  await applyConfiguredProxySettings(shell)
  expect(await (await fetch(url)).text()).toBe('site')
  for (const server of [site, proxy]) {
    server.close()
    server.closeAllConnections()
  }
})

test('an agent that already runs reaches its model through a new proxy', async () => {
  saveConfig(createEmptyConfig())
  const model = await startModelEndpoint({ fallback: () => ({ text: 'Hello' }) })
  const proxy = createServer((request, response) => {
    const { method, headers } = request
    // A proxy receives the full address in the request line. Only its path is used, and the
    // request goes to the local model whatever host was asked for.
    const path = new URL(request.url!).pathname
    const onward = { port: new URL(model.url).port, method, headers, path }
    request.pipe(sendRequest(onward, (answer) => answer.pipe(response)))
  })
  const httpProxy = await listen(proxy)
  writeEngineSettings('http://model.test/v1')
  const { cliPath } = await buildEngineProgram()
  const engine = await acquireSharedOrvanAcpProcess(
    { ...buildOrvanAcpSpawnCommand(cliPath), cwd: homedir() },
    {
      onSessionUpdate: () => {},
      onPermissionRequest: async () => ({}),
      onExtMethod: async () => ({}),
      onProcessExit: () => {},
      onDebug: () => {},
    },
  )
  // The session exists before the proxy does, so the prompt succeeds only if the running engine
  // takes up the change.
  const session = (await engine.request('session/new', { cwd: homedir(), mcpServers: [] })) as object

  const { shell } = createFakeShell()
  await updateConfiguredProxySettings(shell, { enabled: true, httpProxy })
  await engine.request('session/prompt', { ...session, prompt: [{ type: 'text', text: 'Hi' }] })
  expect(model.requests).toHaveLength(1)

  // Done while the engine still runs and before the proxy closes, so that nothing is left pointing
  // at a closed port.
  await updateConfiguredProxySettings(shell, { enabled: false })
  engine.kill()
  await model.close()
  proxy.close()
})
