/*
 * Takes a source through its whole sign-in against a local MCP server that demands OAuth: start,
 * completion, renewal of the token, revocation, cancelling and deletion. The workspace is
 * registered while the module loads, and beforeAll then adds the source once the server's address
 * is known. Both tests share that server and source, and the second one deletes the source, so it
 * has to stay last. Handlers are called directly through the fixture, with the session manager's
 * two methods replaced by local functions.
 */
import { ensureConfigDir } from '@lumet/shared/config/config-defaults'
import { createEmptyConfig, saveConfig } from '@lumet/shared/config/global-config'
import { createWorkspaceAtPath } from '@lumet/shared/config/workspaces/workspace-folder'
import { addWorkspace } from '@lumet/shared/config/workspaces/workspace-registry'
import type { OAuthFlow } from '@lumet/shared/protocol/contracts/oauth'
import { LumetMcpClient } from '@lumet/shared/mcp/mcp-client'
import { toClientConfig, type SourceMcpServerConfig } from '@lumet/shared/mcp/wanted-sources'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { createSource } from '@lumet/shared/sources/create-source'
import { loadSourceCredential, saveSourceCredential } from '@lumet/shared/sources/source-credentials'
import { loadSource } from '@lumet/shared/sources/source-folders'
import { mkdtempSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { createSourceRuntime } from '../../sessions/agents/source-runtime'
import { createHandlerCalls } from '../fixtures/handler-calls'
import { startOAuthMcpServer, type OAuthMcpServer } from '../fixtures/oauth-mcp-server'

ensureConfigDir()
saveConfig(createEmptyConfig())
const rootPath = mkdtempSync(join(homedir(), 'workspace-'))
createWorkspaceAtPath(rootPath, 'Sales')
const { id: workspaceId } = addWorkspace({ name: 'Sales', rootPath })
const completeAuthRequest = vi.fn(async () => {})
/**
 * It may name the server that is declared further down, since the address is read only when a
 * handler asks for the session. Message r1 carries the source's present address, the other one an
 * address that the source doesn't have.
 */
const getSession = async () =>
  ({
    messages: [
      { authRequestId: 'r1', authSourceUrl: server.mcpUrl },
      { authRequestId: 'old', authSourceUrl: 'https://wiki.example' },
    ],
  }) as Session
const { call, callAs, push } = createHandlerCalls({ completeAuthRequest, getSession })
/**
 * Adds the workspace to the caller's context. The plain call gives none, which the second test
 * uses to provoke the refusal.
 */
const callHere = <Result>(channel: string, ...args: unknown[]) =>
  callAs<Result>({ workspaceId }, channel, ...args)

let server: OAuthMcpServer
beforeAll(async () => {
  server = await startOAuthMcpServer()
  const mcp = { url: server.mcpUrl, authType: 'oauth' as const }
  await createSource(rootPath, { name: 'Wiki', provider: 'custom', type: 'mcp', icon: '🐟', mcp })
})
afterAll(() => server.close())

/**
 * Loaded again at each use, so that an expectation sees what the handlers have written meanwhile
 * and not an earlier copy.
 */
const source = () => loadSource(rootPath, 'wiki')!
const start = (request = {}) =>
  callHere<OAuthFlow & { authUrl: string }>('oauth:start', {
    sourceSlug: 'wiki',
    callbackUrl: 'http://localhost:6477/callback',
    ...request,
  })
const listTools = () => call('sources:getMcpTools', workspaceId, 'wiki')

test('a user signs in to an MCP server, stays signed in, and signs out', async () => {
  expect(await listTools()).toMatchObject({ success: false })
  // The source leads elsewhere since the user was asked.
  await expect(start({ sessionId: 's1', authRequestId: 'old' })).rejects.toThrow('no longer the one')
  // This time the address in the message is that of the source, so the flow starts.
  const { authUrl, flowId, state } = await start({ sessionId: 's1', authRequestId: 'r1' })
  const answer = await server.signIn(authUrl)
  expect(answer.state).toBe(state)
  const completion = { flowId, state, code: answer.code }

  // These two refusals come before the code is used, so the same flow can still be completed
  // further down.
  await expect(callHere('oauth:complete', { ...completion, flowId: 'x' })).rejects.toThrow('Flow ID mismatch')
  await expect(callAs({ workspaceId, clientId: 'eve' }, 'oauth:complete', completion)).rejects.toThrow(
    'OAuth flow owned by different client',
  )
  // Meanwhile the window looks at another workspace.
  const elsewhere = { workspaceId: 'other' }
  // The flow remembers the workspace it was started in. The push that is checked below therefore
  // goes to that one and not to the caller's.
  expect(await callAs(elsewhere, 'oauth:complete', completion)).toMatchObject({ success: true })
  // The line may have been cut before the answer arrived.
  expect(await callHere('oauth:complete', completion)).toMatchObject({ success: true })
  // A completed flow answers again only to its own code. Any other is turned away without a second
  // exchange, which is why the session was told just once.
  await expect(callHere('oauth:complete', { ...completion, code: 'x' })).rejects.toThrow('Unknown or expired')
  expect(completeAuthRequest).toHaveBeenCalledOnce()
  expect(completeAuthRequest).toHaveBeenCalledWith(
    's1',
    expect.objectContaining({ requestId: 'r1', success: true }),
  )
  expect(push).toHaveBeenLastCalledWith('sources:changed', { to: 'workspace', workspaceId }, workspaceId, [
    expect.objectContaining({
      config: expect.objectContaining({ connectionStatus: 'connected' }) as unknown,
    }),
  ])
  expect(await listTools()).toMatchObject({ success: true, tools: [{ name: 'who' }] })

  // The server takes each refresh token once, so that the second time fails unless the new one was kept.
  for (const _time of [1, 2]) {
    // An expiresAt of 1 lies a millisecond after the epoch, long past, so the token has to be
    // renewed before use. The first round spends the refresh token from the sign-in, the second
    // the one that the first round brought.
    const before = await loadSourceCredential(source())
    await saveSourceCredential(source(), { ...before!, value: 'too old', expiresAt: 1 })
    expect(await listTools()).toMatchObject({ success: true })
  }

  // A token that the server no longer takes is renewed in the middle of a chat.
  const before = await loadSourceCredential(source())
  // The expiry is 3,600,000 ms, one hour, ahead. The clock gives no reason to renew, only the
  // server's refusal does.
  await saveSourceCredential(source(), { ...before!, value: 'withdrawn', expiresAt: Date.now() + 3_600_000 })
  const { mcpServers } = await createSourceRuntime({ ...console, debug: () => {} }).buildServersFromSources(
    [source()],
    {
      sessionPath: rootPath,
    },
  )
  const client = new LumetMcpClient(toClientConfig(mcpServers.wiki as SourceMcpServerConfig))
  expect((await client.callTool('who', {})).content).toEqual([{ type: 'text', text: 'ana' }])
  await client.close()

  expect(await callHere('oauth:revoke', { sourceSlug: 'wiki' })).toEqual({ success: true })
  // Signing out takes the credential away but leaves the source in place, with the reason in its
  // config.
  expect(await loadSourceCredential(source())).toBeNull()
  expect(source().config).toMatchObject({ isAuthenticated: false, connectionError: 'Signed out by user' })
})

test('a refused code is told, and a cancelled sign-in is forgotten', async () => {
  // Started without a session, so there is no address to compare and no request to answer
  // afterwards.
  const flow = await start()
  // A refusal by the authorization server comes back as an answer with its error text, while a
  // flow that doesn't fit is thrown.
  expect(await callHere('oauth:complete', { ...flow, code: 'wrong' })).toMatchObject({
    success: false,
    error: expect.stringContaining('invalid_grant') as string,
  })
  const second = await start()
  // The cancel of another client is passed over without an error; the owner's own one then removes
  // the flow.
  await callAs({ workspaceId, clientId: 'eve' }, 'oauth:cancel', second)
  await callHere('oauth:cancel', second)
  await expect(callHere('oauth:complete', { ...second, code: 'x' })).rejects.toThrow('Unknown or expired')
  await expect(call('oauth:start', { sourceSlug: 'wiki' })).rejects.toThrow('No workspace bound')

  const late = await start()
  const { code } = await server.signIn(late.authUrl)
  // Kept from before the deletion, because the source can't be loaded afterwards and its
  // credential is still to be looked up.
  const deleted = source()
  await call('sources:delete', workspaceId, 'wiki')
  // The flow holds the source as it was loaded at the start, so the error arises in the exchange
  // and nothing is stored for a source that has gone.
  await expect(callHere('oauth:complete', { ...late, code })).rejects.toThrow('Source not found: wiki')
  expect(await loadSourceCredential(deleted)).toBeNull()
})
