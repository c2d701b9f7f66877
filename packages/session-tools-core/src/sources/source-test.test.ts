import { saveSourceCredential } from '@lumet/shared/sources/source-credentials'
import { loadSource, loadSourceConfig } from '@lumet/shared/sources/source-folders'
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { mergeSessionScopedToolCallbacks } from '../session-tool-callbacks'
import { createSessionToolPool } from '../session-tool-pool'

const workspace = mkdtempSync(join(homedir(), 'workspace-'))
const pool = createSessionToolPool({ id: 's1' }, workspace)
const activateSourceInSessionFn = vi.fn(async () => ({ ok: true, availability: 'next-turn' }) as const)
const requests: IncomingMessage[] = []
const server = createServer((request, response) => {
  requests.push(request)
  const isKnown = request.url === '/me?v=2&key=s3cr%20t'
  response.writeHead(request.method === 'HEAD' ? 405 : isKnown ? 200 : 401).end()
})
let url = ''

beforeAll(async () => {
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
afterAll(() => void server.close())
beforeEach(() => {
  requests.length = 0
  activateSourceInSessionFn.mockClear()
  mergeSessionScopedToolCallbacks('s1', { activateSourceInSessionFn })
})

function addSource(slug: string, fields: object): void {
  const folder = join(workspace, 'sources', slug)
  mkdirSync(folder, { recursive: true })
  const config = {
    id: slug,
    name: 'CRM',
    slug,
    provider: 'acme',
    enabled: false,
    icon: '📇',
    tagline: 'Customers',
  }
  writeFileSync(join(folder, 'config.json'), JSON.stringify({ ...config, ...fields }))
  writeFileSync(join(folder, 'guide.md'), 'Ask it. '.repeat(30))
}
const testSource = (sourceSlug: string, args = {}) =>
  pool.callTool('mcp__session__source_test', { sourceSlug, ...args })

test('a source that works is switched on', async () => {
  addSource('files', { type: 'local', local: { path: '~' } })
  await testSource('files', { autoEnable: false })
  expect(loadSourceConfig(workspace, 'files')).toMatchObject({
    enabled: false,
    connectionStatus: 'connected',
  })

  const { content, isError } = await testSource('files')
  expect(isError).toBe(false)
  expect(content).toContain('  Type: Directory')
  expect(content).toContain('✓ Source auto-enabled in config\n\n')
  expect(activateSourceInSessionFn).not.toHaveBeenCalled()
  expect(content).toMatch(/\*\*Result: ✓ Validation passed\*\*$/)
  expect(loadSourceConfig(workspace, 'files')?.enabled).toBe(true)
})

test('an API is asked with the stored key, which no report repeats', async () => {
  const api = {
    baseUrl: url,
    authType: 'query',
    queryParam: 'key',
    testEndpoint: { method: 'POST', path: '/me?v=2' },
  }
  addSource('crm', { type: 'api', api })
  const anonymous = await testSource('crm')
  expect(requests.map(({ method }) => method)).toEqual(['HEAD', 'GET'])
  expect(anonymous.content).toContain('⚠ API returned 401 (authentication required)')
  expect(anonymous.content).toContain('  Use source_credential_prompt to authenticate')
  expect(loadSourceConfig(workspace, 'crm')?.connectionStatus).toBe('needs_auth')

  addSource('crm', { type: 'api', api, isAuthenticated: true })
  await saveSourceCredential(loadSource(workspace, 'crm')!, { value: 's3cr t' })
  expect((await testSource('crm')).content).toContain('✓ API connection successful (authenticated)')

  addSource('crm', { type: 'api', isAuthenticated: true, api: { ...api, baseUrl: 'http://127.0.0.1:1' } })
  await saveSourceCredential(loadSource(workspace, 'crm')!, { value: 's3cr t' })
  const { content, isError } = await testSource('crm')
  expect(isError).toBe(true)
  expect(content).toContain('✗ Connection failed: ')
  const { connectionStatus, connectionError, enabled } = loadSourceConfig(workspace, 'crm')!
  expect({ connectionStatus, enabled }).toEqual({ connectionStatus: 'failed', enabled: false })
  expect(content + connectionError).not.toContain('s3cr')

  // The address of another server, once the path stands behind that of the API.
  const testEndpoint = { method: 'GET', path: url.replace('http://127.0.0', '') }
  addSource('crm', {
    type: 'api',
    isAuthenticated: true,
    api: { ...api, baseUrl: 'http://127.0.0', testEndpoint },
  })
  await saveSourceCredential(loadSource(workspace, 'crm')!, { value: 's3cr t' })
  requests.length = 0
  expect((await testSource('crm')).content).toContain('testEndpoint.path leads to another server')
  expect(requests).toEqual([])
})

test('an MCP server that refuses the stored key fails the test', async () => {
  const source = { type: 'mcp', mcp: { transport: 'http', url: `${url}/mcp`, authType: 'bearer' } }
  addSource('wiki', source)
  expect((await testSource('wiki')).isError).toBe(false)

  addSource('wiki', { ...source, isAuthenticated: true })
  await saveSourceCredential(loadSource(workspace, 'wiki')!, { value: 'mistyped' })
  activateSourceInSessionFn.mockClear()
  const { content, isError } = await testSource('wiki')
  expect(isError).toBe(true)
  expect(content).toContain('✗ MCP server refused the stored credentials\n  Use source_credential_prompt')
  expect(activateSourceInSessionFn).not.toHaveBeenCalled()
})

test('a program is started as a chat would start it and joins the chat, unless the workspace runs none', async () => {
  const mcp = { transport: 'stdio', command: process.execPath, args: [resolve('tests/mcp-server.mjs')] }
  addSource('tools', { type: 'mcp', mcp })
  await testSource('tools', { autoEnable: false })
  expect(activateSourceInSessionFn).not.toHaveBeenCalled()
  const { content } = await testSource('tools')
  expect(content).toMatch(/✓ MCP server started successfully\n {2}Tools available: \d/)
  expect(content).toContain('✓ Source auto-enabled in config\n✓ Source activated')
  vi.stubEnv('LUMET_LOCAL_MCP_ENABLED', 'false')
  expect((await testSource('tools')).content).toContain('switched off in this workspace')
  vi.unstubAllEnvs()
  const args = ['-e', 'console.error(process.cwd()); process.exit(1)']
  addSource('tools', { type: 'mcp', mcp: { ...mcp, args } })
  expect((await testSource('tools')).content).toContain(`✗ Process error: ${workspace}`)
  addSource('tools', { type: 'mcp', mcp: { ...mcp, command: 'no-such-program' } })
  expect((await testSource('tools')).content).toContain('✗ Command not found: "no-such-program"')
  expect((await testSource('../tools')).content).toBe("[ERROR] Source '../tools' not found in workspace.")
})
