/*
 * Runs the built bridge as a child process and talks to it as an MCP client, while a local HTTP
 * server plays the API. The configuration must be on disk before the client connects, because the
 * program reads its sources once, at its start. One source has a usable token and the other an
 * expired one, which shows that both are listed but only the first can be called. A second run,
 * without a configuration, checks the usage message.
 */
import { LumetMcpClient } from '@lumet/shared/mcp/mcp-client'
import { spawnSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { createServer, type IncomingHttpHeaders } from 'node:http'
import type { AddressInfo } from 'node:net'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'

const PROGRAM = join(import.meta.dirname, '../../../../build/main/bridge-mcp-server.mjs')

test('the bridge serves REST sources with the tokens that it finds beside them', async () => {
  // Each request overwrites this, so it must be checked before another call reaches the API.
  let seen: IncomingHttpHeaders = {}
  const api = createServer((request, response) => {
    seen = request.headers
    response.end(`answer to ${request.url}`)
  })
  // Port 0 lets the system choose a free port, which is known only once the server listens.
  await new Promise<void>((resolve) => api.listen(0, '127.0.0.1', resolve))
  const baseUrl = `http://127.0.0.1:${(api.address() as AddressInfo).port}`
  const source = (slug: string, authType: string) => ({
    slug,
    name: slug,
    baseUrl,
    authType,
    workspaceId: 'w',
  })
  const keep = (slug: string, credential: object) => {
    const folder = join(homedir(), '.lumet-dadud/workspaces/w/sources', slug)
    mkdirSync(folder, { recursive: true })
    writeFileSync(join(folder, '.credential-cache.json'), JSON.stringify(credential))
  }
  const config = join(homedir(), 'bridge.json')
  writeFileSync(config, JSON.stringify({ sources: [source('shop', 'basic'), source('crm', 'bearer')] }))
  keep('shop', { value: 'ana:secret' })
  // This expired in 1970, so the bridge treats it as no token.
  keep('crm', { value: 'token', expiresAt: 1 })

  const client = new LumetMcpClient({
    transport: 'stdio',
    command: process.execPath,
    args: [PROGRAM, '--config', config],
  })
  // Registered before the first expectation, so that a failing one doesn't leave the child process
  // and the server running.
  onTestFinished(async () => {
    await client.close()
    api.close()
  })
  expect((await client.listTools()).map(({ name }) => name)).toEqual(['api_shop', 'api_crm'])
  const call = (name: string) => client.callTool(name, { path: 'orders', method: 'GET', params: { n: 1 } })
  expect(await call('api_shop')).toMatchObject({ content: [{ text: 'answer to /orders?n=1' }] })
  expect(seen.authorization).toBe(`Basic ${Buffer.from('ana:secret').toString('base64')}`)
  // The refusal comes back as a tool result marked as an error; the call itself doesn't reject.
  expect(await call('api_crm')).toMatchObject({
    isError: true,
    content: [{ text: expect.stringContaining('Authentication required for crm.') as string }],
  })

  const { status, stderr } = spawnSync(process.execPath, [PROGRAM, '--session', '/tmp'], { encoding: 'utf8' })
  expect([status, stderr]).toEqual([1, 'Usage: bridge-mcp-server --config <path> [--session <path>]\n'])
})
