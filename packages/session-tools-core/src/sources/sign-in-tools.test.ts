import type { AuthRequest } from '@lumet/shared/protocol/session-events'
import { saveSourceCredential } from '@lumet/shared/sources/source-credentials'
import { loadSource } from '@lumet/shared/sources/source-folders'
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { mergeSessionScopedToolCallbacks } from '../session-tool-callbacks'
import { createSessionToolPool } from '../session-tool-pool'

const workspace = mkdtempSync(join(homedir(), 'workspace-'))
const pool = createSessionToolPool({ id: 's1' }, workspace)
const onAuthRequest = vi.fn((_request: AuthRequest) => {})

beforeEach(() => {
  onAuthRequest.mockClear()
  mergeSessionScopedToolCallbacks('s1', { onAuthRequest })
})

function addSource(config: object): void {
  mkdirSync(join(workspace, 'sources/crm'), { recursive: true })
  writeFileSync(
    join(workspace, 'sources/crm/config.json'),
    JSON.stringify({ slug: 'crm', name: 'CRM', ...config }),
  )
}
const call = async (tool: string, args = {}) =>
  (await pool.callTool(`mcp__session__source_${tool}`, { sourceSlug: 'crm', ...args })).content

const googleApi = { googleOAuthClientId: 'id', googleOAuthClientSecret: 'secret' }

test.each([
  ['oauth_trigger', { type: 'mcp', mcp: { authType: 'oauth' } }, { type: 'oauth' }],
  [
    'google_oauth_trigger',
    { type: 'api', provider: 'google', api: { ...googleApi, baseUrl: 'https://gmail.googleapis.com' } },
    { type: 'oauth-google', service: 'gmail', sourceUrl: 'https://gmail.googleapis.com' },
  ],
  [
    'slack_oauth_trigger',
    { type: 'api', provider: 'slack', api: { baseUrl: 'https://other.example' } },
    { type: 'oauth-slack', service: 'full', sourceUrl: 'https://other.example' },
  ],
  [
    'microsoft_oauth_trigger',
    { type: 'api', provider: 'microsoft', api: { microsoftService: 'teams' } },
    { type: 'oauth-microsoft', service: 'teams' },
  ],
])('source_%s asks the user to sign in', async (tool, config, request) => {
  addSource(config)
  expect(await call(tool)).toContain("requested for 'CRM'. Opening browser for authentication.")
  const ids = { requestId: expect.any(String), sessionId: 's1', sourceSlug: 'crm', sourceName: 'CRM' }
  const sourceOrigins = 'sourceUrl' in request ? [request.sourceUrl] : []
  expect(onAuthRequest.mock.calls).toEqual([[{ ...request, sourceOrigins, ...ids }]])
})

test.each([
  ['oauth_trigger', { type: 'mcp', mcp: { authType: 'bearer' } }, 'is not configured for OAuth'],
  ['google_oauth_trigger', { type: 'api' }, 'Add "provider": "google" to config.json and retry.'],
  ['google_oauth_trigger', { type: 'api', provider: 'google' }, 'Google OAuth credentials not configured'],
  ['slack_oauth_trigger', { type: 'mcp', provider: 'slack' }, 'use the native Slack API approach'],
  ['microsoft_oauth_trigger', { type: 'api', provider: 'microsoft' }, 'Cannot determine Microsoft service'],
])('source_%s refuses %j', async (tool, config, text) => {
  addSource(config)
  expect(await call(tool)).toContain(text)
  expect(onAuthRequest).not.toHaveBeenCalled()
})

test('who is signed in without the rights that a tool needs is asked again', async () => {
  addSource({ type: 'mcp', isAuthenticated: true, mcp: { url: 'https://wiki.example', authType: 'oauth' } })
  await saveSourceCredential(loadSource(workspace, 'crm')!, { value: 'token', lacksScope: true })
  expect(await call('oauth_trigger')).toContain("requested for 'CRM'")
  expect(onAuthRequest).toHaveBeenCalledOnce()
})

test('who is signed in already is not asked again', async () => {
  addSource({ type: 'api', provider: 'slack', isAuthenticated: true, api: {} })
  await saveSourceCredential(loadSource(workspace, 'crm')!, { value: 'token' })
  expect(await call('slack_oauth_trigger')).toContain("Source 'crm' is already authenticated.")
  expect(onAuthRequest).not.toHaveBeenCalled()
})

test('the form asks for what the source needs, whatever the agent thinks', async () => {
  const mcp = { url: 'https://other.example' }
  const renewEndpoint = { path: 'https://renew.example/token' }
  const headerNames = ['X-Key', 'X-App']
  addSource({ type: 'api', api: { baseUrl: 'https://api.example', headerNames, renewEndpoint }, mcp })
  expect(await call('credential_prompt', { mode: 'bearer', hint: 'See settings' })).toContain(
    'Waiting for user',
  )
  expect(onAuthRequest.mock.lastCall![0]).toMatchObject({
    type: 'credential',
    mode: 'multi-header',
    headerNames: ['X-Key', 'X-App'],
    hint: 'See settings',
    sourceUrl: 'https://api.example',
    sourceOrigins: ['https://api.example', 'https://renew.example'],
  })
  expect(await call('credential_prompt', { mode: 'basic', passwordRequired: true })).toContain(
    'You specified mode="basic" with passwordRequired=true.',
  )
  expect(
    await call('credential_prompt', { mode: 'basic', passwordRequired: false, headerNames: [] }),
  ).toContain('Waiting for user')
  addSource({ type: 'mcp', api: { baseUrl: 'https://api.example' }, mcp })
  await call('credential_prompt', { mode: 'bearer' })
  expect(onAuthRequest.mock.lastCall![0].sourceUrl).toBe(mcp.url)
})

test('nobody types a key that the program of a source would never get', async () => {
  addSource({ type: 'mcp', mcp: { transport: 'stdio', command: 'crm' } })
  expect(await call('credential_prompt', { mode: 'bearer' })).toContain('write it into "env"')
  expect(onAuthRequest).not.toHaveBeenCalled()
})
