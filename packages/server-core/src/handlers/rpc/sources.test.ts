/*
 * Runs the source calls against a real workspace folder, with servers that the tests start
 * themselves. The workspace is set up once for the file and shared, so sources made by one test
 * stay for the next. The first test expects to find exactly its own source and therefore has to
 * run before the others, which leave theirs behind.
 */
import { createWorkspaceAtPath } from '@lumet/shared/config/workspaces/workspace-folder'
import { addWorkspace } from '@lumet/shared/config/workspaces/workspace-registry'
import { ensureConfigDir } from '@lumet/shared/config/config-defaults'
import { createEmptyConfig, saveConfig } from '@lumet/shared/config/global-config'
import { getSourceToken } from '@lumet/shared/sources/source-credentials'
import { loadSource } from '@lumet/shared/sources/source-folders'
import type { FolderSourceConfig } from '@lumet/shared/sources/source-types'
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { createRequire } from 'node:module'
import type { AddressInfo } from 'node:net'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { createHandlerCalls } from '../fixtures/handler-calls'

/**
 * An ES module has no require, so one is made to find the server's script. The path is later
 * handed to node as an argument.
 */
const EVERYTHING = createRequire(import.meta.url).resolve(
  '@modelcontextprotocol/server-everything/dist/index.js',
)

ensureConfigDir()
saveConfig(createEmptyConfig())
const rootPath = mkdtempSync(join(homedir(), 'workspace-'))
createWorkspaceAtPath(rootPath, 'Sales')
const { id } = addWorkspace({ name: 'Sales', rootPath })
/**
 * Takes the place of the real reload, so that the last test can see it being called when local
 * servers are switched off.
 */
const reloadSourcesForWorkspace = vi.fn<(rootPath: string) => Promise<void>>()
const { call } = createHandlerCalls({ reloadSourcesForWorkspace })

// Without it, the logo of each new source would be looked for in the network.
vi.mock('@lumet/shared/utils/provider-logos', () => ({ getHighQualityLogoUrl: async () => undefined }))

test('a page creates a source, signs it in and deletes it', async () => {
  // The header value "secret" is a marker: it is stored with the source, and the check on the
  // listing below would find it if it reached the page.
  const api = { baseUrl: 'https://api.example', authType: 'header', defaultHeaders: { 'x-team': 'secret' } }
  const { slug } = await call<FolderSourceConfig>('sources:create', id, { name: 'Shop', type: 'api', api })
  await expect(call('sources:saveCredentials', id, slug, '')).rejects.toThrow('The credential is empty')
  await call('sources:saveCredentials', id, slug, 'key')
  const source = loadSource(rootPath, slug)!
  expect(source.config).toMatchObject({ provider: 'custom', enabled: true, isAuthenticated: true })
  expect(await getSourceToken(source)).toBe('key')
  const shown = await call('sources:get', id)
  // For arrays, toMatchObject also compares the length, so this holds for exactly one source.
  expect(shown).toMatchObject([{ config: { api: { baseUrl: 'https://api.example' } } }])
  expect(JSON.stringify(shown)).not.toContain('secret')

  // The neighbours on both sides show that deletion takes out its own slug and keeps the rest in
  // order.
  await call('workspaceSettings:update', id, 'enabledSourceSlugs', ['other', slug, 'last'])
  await call('sources:delete', id, slug)
  expect(existsSync(source.folderPath)).toBe(false)
  expect(JSON.parse(readFileSync(join(rootPath, 'config.json'), 'utf8'))).toMatchObject({
    defaults: { enabledSourceSlugs: ['other', 'last'] },
  })
  // This slug would climb out of the sources folder, so it must be refused before a file is
  // removed.
  await expect(call('sources:delete', id, '../..')).rejects.toMatchObject({ code: 'INVALID_ARGUMENT' })
  await expect(call('sources:create', id, { name: 'Bare' })).rejects.toThrow('Invalid source config')
  expect(await call('sources:get', 'gone')).toEqual([])
})

test('the key of a source whose folder was deleted goes to no other address', async () => {
  const seen: (string | undefined)[] = []
  // Notes the authorization header of each request, then answers 401, so the listing fails
  // whatever was sent.
  const server = createServer((request, response) => {
    seen.push(request.headers.authorization)
    response.writeHead(401).end()
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const create = (url: string) => {
    const mcp = { transport: 'http', url, authType: 'bearer' }
    return call<FolderSourceConfig>('sources:create', id, { name: 'Payroll', mcp })
  }
  const { slug } = await create('https://payroll.example/mcp')
  await call('sources:saveCredentials', id, slug, 'key')
  // Removing the folder by hand goes around sources:delete, so the key saved under this slug isn't
  // cleared along with it.
  rmSync(loadSource(rootPath, slug)!.folderPath, { recursive: true })
  // With the folder gone the same name yields the same slug, now with another address. Port 0 let
  // the system choose, so the real port is read from the server.
  expect(await create(`http://127.0.0.1:${(server.address() as AddressInfo).port}/mcp`)).toMatchObject({
    slug,
  })
  expect(await call('sources:getMcpTools', id, slug)).toMatchObject({ success: false })
  // One entry that is undefined means that one request arrived and carried no key.
  expect(seen).toEqual([undefined])
  server.close()
})

test('the tools of an MCP source are listed with what Plan mode allows', async () => {
  const mcp = { transport: 'stdio', command: process.execPath, args: [EVERYTHING] }
  const { slug } = await call<FolderSourceConfig>('sources:create', id, { name: 'Demo', mcp })
  const { folderPath } = loadSource(rootPath, slug)!
  // "(" is not a valid regular expression. It has to come back unchanged from getPermissions, yet
  // must not keep the pattern "echo" beside it from working.
  const permissions = { allowedMcpPatterns: ['echo', '('] }
  writeFileSync(join(folderPath, 'permissions.json'), JSON.stringify(permissions))
  expect(await call('sources:getPermissions', id, slug)).toEqual(permissions)
  const answer = await call<{ tools: { name: string; allowed: boolean }[] }>('sources:getMcpTools', id, slug)
  expect(answer.tools.filter(({ allowed }) => allowed).map(({ name }) => name)).toEqual(['echo'])
  expect(answer.tools.length).toBeGreaterThan(5)

  // Nothing about the source changes here, so the refusal below comes from the workspace's switch
  // alone.
  await call('workspaceSettings:update', id, 'localMcpEnabled', false)
  expect(reloadSourcesForWorkspace).toHaveBeenCalledWith(rootPath)
  expect(await call('sources:getMcpTools', id, slug)).toEqual({
    success: false,
    error: 'Local MCP servers are disabled in this workspace',
  })
})
