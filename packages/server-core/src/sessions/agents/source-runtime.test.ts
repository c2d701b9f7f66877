/*
 * Runs whole chats in a live session server whose model is scripted and whose sources are the MCP
 * demo server and a small local HTTP API. In each turn the scripted model makes the call held in
 * `toolCall` and then repeats the tool's result as its answer, so the assertions can read from the
 * chat what the tool returned. The tests share one workspace and must run in order: the first adds
 * the source `demo`, which the next three use. State that a test changes for its own purpose, such
 * as the permission mode or `beforeCall`, has to be put back before the next.
 */
import { getCredentialFilePath } from '@lumet/shared/credentials/credential-files'
import { permissionsConfigCache } from '@lumet/shared/dadud/policy/permissions-config'
import { createSource } from '@lumet/shared/sources/create-source'
import { markSourceAuthenticated, saveSourceConfig } from '@lumet/shared/sources/save-source'
import { deleteSourceCredential, saveSourceCredential } from '@lumet/shared/sources/source-credentials'
import { loadSource, loadSourceConfig } from '@lumet/shared/sources/source-folders'
import { mkdirSync, renameSync, rmdirSync, writeFileSync } from 'node:fs'
import { createServer, type IncomingHttpHeaders } from 'node:http'
import type { AddressInfo } from 'node:net'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { startSessionServer, type SessionServer } from '../fixtures/session-server'
import { createSourceRuntime } from './source-runtime'

/**
 * Resolved to a file path, because the source starts it with `process.execPath` as a plain script.
 */
const EVERYTHING = createRequire(import.meta.url).resolve(
  '@modelcontextprotocol/server-everything/dist/index.js',
)
const KEY = 'sk-very-secret-key'

let server: SessionServer
/** What the model does next. */
let toolCall: { name: string; arguments: Record<string, unknown> }
/**
 * True from the reply that asks for a guide until the next request. The tool result that comes in
 * then is the guide's text, so the model makes its real call again instead of reporting it.
 */
let isReadingGuide = false
/** What happens just before that. */
let beforeCall = async () => {}
let apiUrl: string
let apiHeaders: IncomingHttpHeaders
/**
 * Answers 200 to one exact URL and 404 to others. The body repeats the key it was sent, so a key
 * that isn't masked on its way back would show up in the chat.
 */
const api = createServer((request, response) => {
  apiHeaders = request.headers
  const status = request.url === '/v1/orders?n=1' ? 200 : 404
  response.writeHead(status).end(`answer to ${request.url}, ${request.headers['x-api-key']}`)
})

beforeAll(async () => {
  // Port 0 lets the system pick a free port, which `address()` can tell only once the server
  // listens.
  await new Promise<void>((resolve) => api.listen(0, '127.0.0.1', resolve))
  apiUrl = `http://127.0.0.1:${(api.address() as AddressInfo).port}/v1`
  server = await startSessionServer(async ({ messages, tools }) => {
    // A request without tools gets a title and leaves `beforeCall` and the reading state
    // untouched.
    if (!tools) return { text: 'A title' }
    await beforeCall()
    const last = messages.at(-1)!
    // With a guide, a turn takes four requests: the user's message gives `toolCall`, a result
    // saying "read the file at X first" gives `read_file` with X, the guide's text gives
    // `toolCall` again, and "Echo: hello" gives "It said: Echo: hello". Without a guide the middle
    // two fall away.
    if (last.role !== 'tool' || isReadingGuide) {
      isReadingGuide = false
      return { toolCalls: [toolCall] }
    }
    const guidePath = /read the file at (.+) first/.exec(last.content as string)?.[1]
    isReadingGuide = guidePath !== undefined
    if (isReadingGuide) return { toolCalls: [{ name: 'read_file', arguments: { path: guidePath } }] }
    return { text: `It said: ${last.content as string}` }
  })
  server.manager.context.sourceRuntime = createSourceRuntime({ ...console, debug: () => {} })
})
afterAll(async () => {
  await server.close()
  api.close()
})

/**
 * Opens a new session with just this source, plays one turn, allows what it asks for and returns
 * the text of the last message. Since each call adds a session, callers find theirs as the last of
 * `context.sessions`, which keeps the order of insertion.
 */
async function callTool(slug: string, name: string, args: Record<string, unknown>) {
  toolCall = { name, arguments: args }
  const { manager, workspace, events } = server
  const { id } = await manager.createSession(workspace.id, { enabledSourceSlugs: [slug] })
  const managed = manager.context.sessions.get(id)!
  // Starts polling before the message is sent, so a permission request gets its answer even while
  // `sendMessage` is pending. The failing expectations are what keeps `waitFor` trying.
  const answered = vi.waitFor(() => {
    const request = events.find((event) => event.type === 'permission_request')
    if (request) manager.respondToPermission(id, request.request.requestId, true, false)
    expect(managed.messages.at(-1)).toMatchObject({ role: 'assistant' })
    expect(managed.isProcessing).toBe(false)
  })
  await manager.sendMessage(id, 'Go on')
  await answered
  // Emptied in place, since the server adds to this same array. A request left over would be the
  // first that `find` meets in the next turn, and the new one would go unanswered.
  events.length = 0
  return managed.messages.at(-1)!.content
}

test('a chat uses an MCP server that the workspace added', async () => {
  const { rootPath } = server.workspace
  const { slug } = await createSource(rootPath, {
    name: 'Demo',
    provider: 'custom',
    type: 'mcp',
    icon: '🐟',
    mcp: { transport: 'stdio', command: process.execPath, args: [EVERYTHING] },
  })
  const say = () => callTool(slug, 'mcp__demo__echo', { message: 'hello' })
  expect(await say()).toBe('It said: Echo: hello')

  const { manager } = server
  await callTool(slug, 'mcp__demo__get-env', {})
  const { messages } = [...manager.context.sessions.values()].at(-1)!
  const step = messages.findLast(({ role }) => role === 'tool')
  expect(step?.toolDisplayMeta?.displayName).toBe('Demo')

  const { id } = [...manager.context.sessions.values()][0]!
  // The mode is set on the first session, yet the next `say()` opens a new one and is blocked too.
  await manager.setSessionPermissionMode(id, 'safe')
  expect(await say()).toContain('MCP write operations are blocked in Plan mode')
  // The rule names the tool as its server does, without the `mcp__demo__` in front.
  const rules = { allowedMcpPatterns: ['^echo$'] }
  writeFileSync(join(rootPath, 'sources', slug, 'permissions.json'), JSON.stringify(rules))
  // The file was written directly, so rules read earlier have to be dropped by hand.
  permissionsConfigCache.invalidateSource(rootPath, slug)
  expect(await say()).toBe('It said: Echo: hello')
  await manager.setSessionPermissionMode(id, 'ask')
})

test('a tool that is always allowed is asked about again once its source leads elsewhere', async () => {
  const { manager, workspace, events } = server
  const config = loadSourceConfig(workspace.rootPath, 'demo')!
  toolCall = { name: 'mcp__demo__get-sum', arguments: { a: 1, b: 2 } }
  const { id } = await manager.createSession(workspace.id, { enabledSourceSlugs: ['demo'] })
  const managed = manager.context.sessions.get(id)!
  const asked = []
  // Three turns of one session: the first asks and is allowed for good, the second has the same
  // environment and passes silently, the third has another one and must ask again.
  for (const DATABASE of ['test', 'test', 'production']) {
    saveSourceConfig(workspace.rootPath, { ...config, mcp: { ...config.mcp, env: { DATABASE } } })
    // The answers of earlier turns also contain "is 3", so only messages after this point may end
    // the wait.
    const { length } = managed.messages
    const done = vi.waitFor(() => {
      const request = events.find((event) => event.type === 'permission_request')
      // The last `true` makes the permission lasting; `callTool` passes `false` there.
      if (request) manager.respondToPermission(id, request.request.requestId, true, true)
      const answer = managed.messages.slice(length).findLast(({ role }) => role === 'assistant')
      expect(answer?.content).toContain('is 3')
      expect(managed.isProcessing).toBe(false)
    })
    await manager.sendMessage(id, 'Go on')
    await done
    if (events.some(({ type }) => type === 'permission_request')) asked.push(DATABASE)
    events.length = 0
  }
  expect(asked).toEqual(['test', 'production'])
  // Takes the added environment out again for the tests that follow.
  saveSourceConfig(workspace.rootPath, config)
})

test('a source that the model calls before the chat uses it is switched on, and the question asked again', async () => {
  const { manager, workspace, events } = server
  // No source is enabled here, so the call that the model makes names a tool the chat doesn't have
  // yet.
  const { id } = await manager.createSession(workspace.id)
  toolCall = { name: 'mcp__demo__echo', arguments: { message: 'hello' } }
  await manager.sendMessage(id, 'Say hello')
  const managed = manager.context.sessions.get(id)!
  // Nobody looks: no window could send it.
  await vi.waitFor(() => {
    const request = events.find((event) => event.type === 'permission_request')
    if (request) {
      expect(request.request).toMatchObject({ sourceName: 'Demo', toolInput: { message: 'hello' } })
      manager.respondToPermission(id, request.request.requestId, true, false)
    }
    expect(managed.messages.at(-1)).toMatchObject({ role: 'assistant' })
    expect(managed.isProcessing).toBe(false)
  })
  const asked = managed.messages.filter(({ role }) => role === 'user').map(({ content }) => content)
  // The second entry is the same question, sent again with a note of the source that was switched
  // on.
  expect(asked).toEqual(['Say hello', 'Say hello\n\n[demo activated]'])
  expect(managed.enabledSourceSlugs).toEqual(['demo'])
  events.length = 0
})

test('a source that the user switches off in the middle of a turn stays off, also in the next one', async () => {
  const { manager } = server
  // A function, because the session it looks for is made only later, inside `callTool`.
  const getSession = () => [...manager.context.sessions.values()].at(-1)!
  // Runs while the model is composing its reply, so the turn has begun with the source, but the
  // call arrives after it was switched off.
  beforeCall = () => manager.setSessionSources(getSession().id, [])
  expect(await callTool('demo', 'mcp__demo__echo', { message: 'hello' })).toContain('Unknown MCP proxy tool')
  expect(getSession().enabledSourceSlugs).toEqual([])
  beforeCall = async () => {}
  await manager.sendMessage(getSession().id, 'Go on')
  await vi.waitFor(() => expect(getSession().isProcessing).toBe(false))
  // The model still makes the same call, but here, unlike in the test before, the source isn't
  // switched on for it.
  expect(getSession().messages.at(-1)!.content).toContain('There is no tool mcp__demo__echo')
  expect(getSession().enabledSourceSlugs).toEqual([])
})

test('a chat uses a REST API, whose key the model never sees', async () => {
  const { rootPath } = server.workspace
  const { slug } = await createSource(rootPath, {
    name: 'Shop',
    provider: 'custom',
    type: 'api',
    icon: '🐟',
    api: { baseUrl: apiUrl, authType: 'header' },
  })
  const source = loadSource(rootPath, slug)!
  await saveSourceCredential(source, { value: KEY })
  markSourceAuthenticated(rootPath, slug)
  // The path is joined to the base URL and the parameter becomes the query: `/orders` arrives as
  // `/v1/orders?n=1`.
  const call = (path: string) =>
    callTool(slug, 'mcp__shop__api_shop', { method: 'GET', path, params: { n: 1 } })
  expect(await call('/orders')).toBe('It said: answer to /v1/orders?n=1, ***')
  // The masked answer alone could mean that the key was never sent; the header shows that the API
  // did get it.
  expect(apiHeaders['x-api-key']).toBe(KEY)
  expect(await call('/gone')).toContain('API Error 404: answer to /v1/gone?n=1, ***')

  // Somebody gives the source another server, which was never meant to get the key.
  const moved = apiUrl.replace('127.0.0.1', 'localhost')
  saveSourceConfig(rootPath, {
    ...loadSourceConfig(rootPath, slug)!,
    api: { baseUrl: moved, authType: 'header' },
  })
  // Cleared so that the headers of the earlier calls can't be mistaken for those of this one.
  apiHeaders = {}
  await call('/orders')
  expect(apiHeaders['x-api-key']).toBeUndefined()
  expect(loadSource(rootPath, slug)!.config.connectionStatus).toBe('needs_auth')
  // `source` was loaded before the sign-in was marked, so its old config needs the mark set again.
  saveSourceConfig(rootPath, source.config)
  markSourceAuthenticated(rootPath, slug)

  // As on a new computer, which can't read the secrets of the old one.
  await deleteSourceCredential(source)
  const runtime = server.manager.context.sourceRuntime!
  // Builds the servers without a chat, which is enough to have the lost sign-in noted.
  await runtime.buildServersFromSources([loadSource(rootPath, slug)!], { sessionPath: rootPath })
  expect(loadSource(rootPath, slug)!.config.connectionStatus).toBe('needs_auth')
  // Which shares the folder, and still has them.
  await saveSourceCredential(source, { value: KEY })
  // The key is only stored again, without a call to `markSourceAuthenticated`, and the source
  // works nonetheless.
  expect(await call('/orders')).toBe('It said: answer to /v1/orders?n=1, ***')
})

test('only a source that can not be signed in to by itself asks the user to', async () => {
  const { rootPath } = server.workspace
  const { slug } = await createSource(rootPath, {
    name: 'Wiki',
    provider: 'custom',
    type: 'mcp',
    icon: '🐟',
    mcp: { url: 'https://wiki.example/mcp', authType: 'oauth' },
  })
  markSourceAuthenticated(rootPath, slug)
  // The build fails with the same error each time; what differs is the status that it leaves
  // behind. Without an argument nothing is stored, so the credential stays as the last call left
  // it.
  const build = async (credential?: { refreshToken?: string }) => {
    const source = loadSource(rootPath, slug)!
    // An expiry of 1 is long past, so the token itself is of no use and only a refresh token could
    // help.
    if (credential) await saveSourceCredential(source, { value: 'old', expiresAt: 1, ...credential })
    const runtime = server.manager.context.sourceRuntime!
    const { errors } = await runtime.buildServersFromSources([source], { sessionPath: rootPath })
    expect(errors).toEqual([{ sourceSlug: slug, error: 'Authentication required' }])
    return loadSource(rootPath, slug)!.config.connectionStatus
  }
  expect(await build({ refreshToken: 'r' })).toBe('connected')

  // What can't be read for a moment is not lost.
  const path = getCredentialFilePath()
  // A folder in the file's place makes reading fail, which is not the same as finding no
  // credentials.
  renameSync(path, `${path}.away`)
  mkdirSync(path)
  expect(await build()).toBe('connected')
  // The folder has to go first, as a file can't be renamed onto a folder.
  rmdirSync(path)
  renameSync(`${path}.away`, path)
  // Expired and without a refresh token: now only the user can sign in.
  expect(await build({})).toBe('needs_auth')
})
