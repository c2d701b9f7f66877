/*
 * Runs sign-ins and token renewals from end to end against one local HTTP server that plays the
 * providers, the tool server and the API. A test puts the replies it wants into answers, keyed by
 * path, acts on a source stored in a temporary workspace, and then checks the result, the stored
 * credential and the requests recorded in seen. The tests share answers, seen and isReleased, so
 * they have to run one after another. Before each test only seen is emptied; replies stay until a
 * test sets others.
 */
import { mkdtempSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { getCredentialManager } from '../credentials/credential-manager'
import { LumetMcpClient } from '../mcp/mcp-client'
import { toClientConfig } from '../mcp/wanted-sources'
import { LumetOAuth } from '../oauth/lumet-oauth'
import { PROVIDER_ENDPOINTS } from '../oauth/provider-endpoints'
import { startMicrosoftOAuth, startSlackOAuth } from '../oauth/provider-sign-ins'
import { TokenRefusedError } from '../oauth/token-refusal'
import { createSource, type NewSource } from './create-source'
import { deleteSource, markSourceNeedsReauth, saveSourceConfig, signInWithSecret } from './save-source'
import { authenticate, exchangeAndStore, prepareOAuth } from './sign-in'
import { createApiTool } from './rest/api-tool'
import { loadSourceCredential, saveSourceCredential } from './source-credentials'
import { loadSource } from './source-folders'
import { buildSourceServers } from './source-servers'
import { TokenRefreshManager } from './token-refresh-manager'

const RELAY = 'https://relay.example/auth/callback'
const root = mkdtempSync(join(homedir(), 'workspace-'))

interface Seen {
  path: string
  form: Record<string, string>
  authorization?: string
}
/**
 * Requests in the order they arrived. Tests compare its length and order, so it must be empty when
 * a test begins to count.
 */
const seen: Seen[] = []
let answers: Partial<
  Record<string, { status?: number; type?: string; headers?: Record<string, string>; body: unknown }>
>
let origin: string
/** No answer goes out before. */
let isReleased: Promise<unknown> = Promise.resolve()

/**
 * Records a request as soon as its body is complete, but holds the reply until isReleased settles.
 * A test can therefore see that a request is under way and act before its answer comes. A path
 * without an entry in answers gets a 404, which is how a service without discovery documents is
 * played.
 */
const service = createServer((request, response) => {
  let body = ''
  request.on('data', (part: Buffer) => (body += part.toString()))
  request.on('end', () => {
    const path = request.url ?? ''
    const { authorization } = request.headers
    seen.push({ path, form: Object.fromEntries(new URLSearchParams(body)), authorization })
    const {
      status = 200,
      type = 'application/json',
      headers,
      body: answer,
    } = answers[path] ?? { status: 404, body: '' }
    void isReleased.then(() => {
      response.writeHead(status, { 'content-type': type, ...headers })
      // A string goes out as it stands, which lets a reply be form-encoded or plain text; other
      // bodies become JSON.
      response.end(typeof answer === 'string' ? answer : JSON.stringify(answer))
    })
  })
})

beforeAll(async () => {
  // Port 0 lets the system choose a free port, so origin is known only from here on and can't be
  // used in tables that are built while the file loads.
  await new Promise<void>((resolve) => service.listen(0, '127.0.0.1', resolve))
  origin = `http://127.0.0.1:${(service.address() as AddressInfo).port}`
  const to = (path: string) => origin + path
  // The endpoint objects are changed in place, so the sign-in code under test sends its token and
  // account requests to the local server.
  Object.assign(PROVIDER_ENDPOINTS.google, { token: to('/google'), user: to('/google-user') })
  Object.assign(PROVIDER_ENDPOINTS.slack, { token: to('/slack') })
  Object.assign(PROVIDER_ENDPOINTS.microsoft, { token: to('/microsoft'), user: to('/me') })
  for (const name of ['GOOGLE', 'SLACK', 'MICROSOFT']) {
    vi.stubEnv(`${name}_OAUTH_CLIENT_ID`, `${name}-id`)
    vi.stubEnv(`${name}_OAUTH_CLIENT_SECRET`, `${name}-secret`)
  }
})
afterAll(() => service.close())
// Emptied in place, because the server's handler keeps pushing to this same array.
beforeEach(() => void (seen.length = 0))

/**
 * Creates an API source at the local server; what api holds takes precedence over the defaults. It
 * gives back a function that loads the source anew at each call, since a LoadedSource taken
 * earlier would not show what the code under test has saved since.
 */
async function newSource(provider: string, api: Partial<NonNullable<NewSource['api']>>) {
  const { slug } = await createSource(root, {
    name: provider,
    provider,
    type: 'api',
    icon: '🐟',
    api: { baseUrl: origin, authType: 'oauth', ...api },
  })
  return () => loadSource(root, slug)!
}

/**
 * expires_in counts seconds, so a token stored from this reply is good for an hour and isn't
 * renewed at its first use.
 */
const TOKENS = { access_token: 'first-token', refresh_token: 'refresh-1', expires_in: 3600 }
const RENEWED = { access_token: 'second-token', refresh_token: 'refresh-2', expires_in: 3600 }

// In each row, asked holds patterns for the parameters of the authorization URL, and proof the
// client fields that both the code exchange and the renewal must send. The replies differ in shape
// on purpose: Slack nests the first tokens in authed_user but renews at the top level, and the
// custom service first answers form-encoded as text/plain.
test.each([
  {
    provider: 'google',
    api: { googleService: 'sheets' as const },
    signIn: { '/google': { body: TOKENS }, '/google-user': { body: { email: 'ana@x.example' } } },
    renewal: { '/google': { body: RENEWED } },
    account: 'ana@x.example',
    asked: Object.entries({
      scope: /auth\/spreadsheets .*userinfo\.email$/,
      access_type: /offline/,
      prompt: /consent/,
    }),
    proof: { client_id: 'GOOGLE-id', client_secret: 'GOOGLE-secret' },
  },
  {
    provider: 'microsoft',
    api: { microsoftScopes: ['https://graph.microsoft.com/Mail.Read'] },
    signIn: { '/microsoft': { body: TOKENS }, '/me': { body: { userPrincipalName: 'ana' } } },
    renewal: { '/microsoft': { body: RENEWED } },
    account: 'ana',
    asked: Object.entries({ scope: /Mail\.Read .*User\.Read offline_access$/, response_mode: /query/ }),
    proof: { client_id: 'MICROSOFT-id' },
  },
  {
    provider: 'slack',
    api: { slackService: 'users' as const },
    signIn: { '/slack': { body: { ok: true, authed_user: TOKENS, team: { name: 'Sales' } } } },
    renewal: { '/slack': { body: { ok: true, ...RENEWED } } },
    account: 'Sales',
    asked: Object.entries({ user_scope: /^users:read,users:read\.email$/ }),
    proof: {},
  },
  {
    provider: 'custom',
    api: {
      oauth: {
        authorizationUrl: 'https://login.example/go?tenant=7',
        tokenUrl: 'TOKEN_URL',
        clientId: 'mine',
        scopes: ['read', 'write'],
        extraParams: { prompt: 'login' },
      },
    },
    signIn: {
      '/token': {
        type: 'text/plain',
        body: 'access_token=first-token&refresh_token=refresh-1&expires_in=3600',
      },
    },
    renewal: { '/token': { body: RENEWED } },
    account: undefined,
    asked: Object.entries({ scope: /^read write$/, prompt: /login/, tenant: /7/ }),
    proof: { client_id: 'mine' },
  },
])('a user signs in to $provider over the relay, and the token is renewed', async (service) => {
  const { provider, api, signIn, renewal, account, asked, proof } = service
  // The table was built before the server had a port, so the placeholder is replaced here.
  if ('oauth' in api && api.oauth) api.oauth.tokenUrl = `${origin}/token`
  const source = await newSource(provider, api)
  const flow = await prepareOAuth(source(), { callbackUrl: 'http://localhost:6477/callback' }, RELAY)
  const { searchParams } = new URL(flow.authUrl)
  for (const [name, value] of asked) expect(searchParams.get(name)).toMatch(value)
  expect(searchParams.get('redirect_uri')).toBe(RELAY)
  // The state sent over the relay wraps the real one: after the prefix la1. comes base64url JSON
  // with the local callback address as r and the flow's own state as s. That is how the relay can
  // learn where to send the browser.
  const [, envelope = ''] = searchParams.get('state')!.split('la1.')
  expect(Buffer.from(envelope, 'base64url').toString()).toBe(
    JSON.stringify({ v: 1, r: 'http://localhost:6477/callback', s: flow.state }),
  )

  answers = signIn
  expect(await exchangeAndStore(source(), flow, 'the-code')).toEqual({ success: true, email: account })
  // The first request is the code exchange. OAuth wants the same redirect_uri there as in the
  // authorization URL, so it has to be the relay's address and not the local callback.
  expect(seen[0]?.form).toMatchObject({ code: 'the-code', redirect_uri: RELAY, ...proof })
  expect(source().config.isAuthenticated).toBe(true)
  const tokens = new TokenRefreshManager()
  // The token has nearly an hour left, so the stored one comes back unchanged.
  expect(await tokens.ensureFreshToken(source())).toEqual({ success: true, token: 'first-token' })

  answers = renewal
  const stored = await loadSourceCredential(source())
  // One minute is still ahead of expiry, yet the manager is expected to renew: it doesn't wait
  // until a token has run out.
  await saveSourceCredential(source(), { ...stored!, expiresAt: Date.now() + 60_000 })
  expect(await tokens.ensureFreshToken(source())).toEqual({ success: true, token: 'second-token' })
  expect(seen.at(-1)?.form).toMatchObject({
    grant_type: 'refresh_token',
    refresh_token: 'refresh-1',
    ...proof,
  })
  // The renewal brought a new refresh token, which must replace refresh-1 in the store, or the
  // next renewal would send one that the service may have retired.
  expect(await loadSourceCredential(source())).toMatchObject({ refreshToken: 'refresh-2' })
})

test('without a relay the browser comes back to this machine, which Slack refuses', async () => {
  const callback = { callbackUrl: 'http://localhost:6477/callback' }
  const google = await newSource('google', { googleService: 'drive' })
  const { authUrl, state } = await prepareOAuth(google(), callback)
  const { searchParams } = new URL(authUrl)
  // Without a relay the state goes out bare, with no envelope around it.
  expect([searchParams.get('redirect_uri'), searchParams.get('state')]).toEqual([callback.callbackUrl, state])
  const slack = await newSource('slack', {})
  await expect(prepareOAuth(slack(), callback)).rejects.toThrow('no OAuth relay is configured')
  // The base URL is the local server, from which no Google service can be inferred, and the
  // configuration names neither a service nor scopes.
  const unclear = await newSource('google', {})
  await expect(prepareOAuth(unclear(), callback)).rejects.toThrow('Set googleService in api config.')
})

test('one call signs the user in where the browser is on the same machine', async () => {
  // Plays the browser: it takes state and redirect_uri from the authorization URL and calls the
  // redirect address at once with the given answer, as a provider would after the user has
  // decided. The state must come back unchanged for the waiting side to accept the answer.
  const answerWith = (answer: Record<string, string>) => async (url: string) => {
    const { searchParams } = new URL(url)
    const state = searchParams.get('state')!
    await fetch(`${searchParams.get('redirect_uri')}?${new URLSearchParams({ state, ...answer }).toString()}`)
  }
  const openUrl = answerWith({ code: 'the-code' })
  const google = await newSource('google', { googleService: 'drive' })
  answers = {
    '/google': { body: TOKENS },
    '/google-user': { body: { email: 'ana@x.example' } },
    '/microsoft': { body: TOKENS },
    '/me': { body: { mail: 'ana' } },
    '/.well-known/oauth-authorization-server': {
      body: { authorization_endpoint: `${origin}/go`, token_endpoint: `${origin}/token` },
    },
    '/token': { body: TOKENS },
  }
  expect(await authenticate(google(), { openUrl })).toEqual({ success: true, email: 'ana@x.example' })
  expect((await loadSourceCredential(google()))?.value).toBe('first-token')
  const unverified = { error: 'access_denied', error_description: 'The app is not verified' }
  // The user's refusal comes back as a result with advice, not as an exception.
  expect(await authenticate(google(), { openUrl: answerWith(unverified) })).toEqual({
    success: false,
    error: expect.stringContaining('add your own Google OAuth credentials') as unknown,
  })
  expect(await startMicrosoftOAuth({ openUrl })).toMatchObject({ success: true, account: 'ana' })
  // Slack can't return to a local address without a relay, and this too is told as a result.
  expect(await startSlackOAuth({ openUrl }, undefined)).toMatchObject({ success: false })

  // The local server has no protected-resource document for /mcp, so the endpoints come from the
  // authorization-server document at the origin.
  const mcp = new LumetOAuth({ mcpUrl: `${origin}/mcp` }, { openUrl })
  expect(await mcp.authenticate()).toMatchObject({ tokens: { accessToken: 'first-token' } })
  const forgotten: LumetOAuth = new LumetOAuth(
    { mcpUrl: `${origin}/mcp` },
    { openUrl: async () => forgotten.cancel() },
  )
  // Cancelling while the browser is being opened must end the wait; otherwise authenticate would
  // go on waiting for a callback that never comes.
  await expect(forgotten.authenticate()).rejects.toThrow('given up')
})

test('a sign-in that ends after the source has moved leaves that of its new server alone', async () => {
  const source = await newSource('google', { googleService: 'drive' })
  const flow = await prepareOAuth(source(), { callbackUrl: 'http://localhost:6477/callback' })
  // Kept as a snapshot with the old base URL. source() would load the moved configuration, and the
  // two would no longer differ.
  const former = source()
  saveSourceConfig(root, { ...former.config, api: { ...former.config.api!, baseUrl: 'https://new.example' } })
  await signInWithSecret(source(), 'new-token')
  answers = { '/google': { body: TOKENS }, '/google-user': { body: {} } }
  // The exchange itself succeeds. completeSignIn then finds that the stored source has other
  // origins than the snapshot and throws before anything is saved, so this is a rejection and not
  // a result with success false.
  await expect(exchangeAndStore(former, flow, 'the-code')).rejects.toThrow('leads to another server')
  expect((await loadSourceCredential(source()))?.value).toBe('new-token')
})

test('a refresh token goes to no other server than the one that gave it', async () => {
  const login = { authorization_endpoint: `${origin}/go`, token_endpoint: `${origin}/token` }
  answers = { '/.well-known/oauth-authorization-server': { body: login }, '/token': { body: RENEWED } }
  const mcp = new LumetOAuth({ mcpUrl: `${origin}/mcp` })
  // tokenOrigin says which server gave the refresh token. It is compared with the one that
  // discovery names now, which is origin in this test.
  const renew = (tokenOrigin: string) =>
    mcp.refreshAccessToken('refresh-1', { clientId: 'mine', tokenOrigin })
  await expect(renew('https://former.example')).rejects.toThrow('at another server now')
  // What says for certain who signs people in may have been out of reach for a moment.
  await expect(renew('https://former.example')).rejects.not.toBeInstanceOf(TokenRefusedError)
  // Now the resource itself names its authorization server. With that the mismatch is certain, and
  // the same call fails with TokenRefusedError.
  const resource = { resource: `${origin}/mcp`, authorization_servers: [origin] }
  answers['/.well-known/oauth-protected-resource/mcp'] = { body: resource }
  await expect(renew('https://former.example')).rejects.toBeInstanceOf(TokenRefusedError)
  // All attempts so far had to stop before the token request, so refresh-1 has not left for the
  // wrong server.
  expect(seen.map(({ path }) => path)).not.toContain('/token')
  // With the matching origin the renewal goes through, and the result carries tokenOrigin for the
  // next comparison.
  expect(await renew(origin)).toMatchObject({ accessToken: 'second-token', tokenOrigin: origin })
})

test('a tool server may tell nothing of its sign-in, and ask for more rights after it', async () => {
  const mcp = { url: `${origin}/mcp`, authType: 'oauth' as const }
  const { slug } = await createSource(root, { name: 'Wiki', provider: 'x', type: 'mcp', icon: '🐟', mcp })
  const source = () => loadSource(root, slug)!
  // Signs in once and returns the path and the scope of the authorization URL. The scope is null
  // when none was asked for.
  const signIn = async () => {
    const flow = await prepareOAuth(source(), { callbackUrl: 'http://localhost:6477/callback' })
    expect(await exchangeAndStore(source(), flow, 'the-code')).toMatchObject({ success: true })
    const { pathname, searchParams } = new URL(flow.authUrl)
    return [pathname, searchParams.get('scope')]
  }
  // Calls a tool with the stored source's server set up as in a chat. The last argument hands a
  // refused request to renewRefusedToken, which is where the missing rights get noted on the
  // credential.
  const useTool = async () => {
    const tokens = new TokenRefreshManager()
    const { mcpServers } = buildSourceServers(
      [{ source: source(), token: 'first-token' }],
      undefined,
      {},
      (...refusal) => tokens.renewRefusedToken(...refusal),
    )
    await new LumetMcpClient(toClientConfig(mcpServers[slug]!)).callTool('edit', {})
  }
  answers = {
    '/authorize': { status: 400, body: 'no client' },
    '/register': { body: { client_id: 'mine' } },
    '/token': { body: TOKENS },
  }
  // No discovery document is served, so the sign-in falls back to /authorize, /register and /token
  // at the server's origin.
  expect(await signIn()).toEqual(['/authorize', null])
  // Rights add up over the rounds without repeats: edit is stored first, edit delete then adds
  // just delete, and share makes it edit delete share.
  for (const [missing, asked] of [
    ['edit', 'edit'],
    ['edit delete', 'edit delete'],
    ['share', 'edit delete share'],
  ]) {
    const challenge = `Bearer error="insufficient_scope", scope="${missing}"`
    answers['/mcp'] = { status: 403, headers: { 'www-authenticate': challenge }, body: '' }
    await expect(useTool()).rejects.toThrow(`lacks rights: ${missing}`)
    expect(await loadSourceCredential(source())).toMatchObject({ lacksScope: true })
    expect(await signIn()).toEqual(['/authorize', asked])
    // A completed sign-in stores a fresh credential, so the mark of the missing rights must be
    // gone.
    expect(await loadSourceCredential(source())).not.toHaveProperty('lacksScope')
  }
  // With isAuthenticated false, prepareFlow doesn't read the stored credential, so the added
  // rights are dropped and the scope is null again.
  markSourceNeedsReauth(root, slug, 'Signed out')
  expect(await signIn()).toEqual(['/authorize', null])
})

test('an API renews its own token, and only a refusal makes the user sign in again', async () => {
  const source = await newSource('custom', {
    authType: 'bearer',
    renewEndpoint: { path: 'renew', body: { old: ['{{token}}'] }, tokenField: 'jwt', fallbackTtlSecs: 60 },
  })
  const tokens = new TokenRefreshManager()
  // expiresAt counts milliseconds since 1970, so 1 lies long in the past and forces a renewal.
  const expire = () => saveSourceCredential(source(), { value: 'old-token', expiresAt: 1 })

  await expire()
  answers = { '/renew': { body: { jwt: 'new-token' } } }
  // Two calls at the same moment must share one renewal: both get new-token, and the server sees a
  // single request.
  const both = await Promise.all([tokens.ensureFreshToken(source()), tokens.ensureFreshToken(source())])
  expect(both).toEqual(Array(2).fill({ success: true, token: 'new-token' }))
  expect(seen.map(({ authorization }) => authorization)).toEqual(['Bearer old-token'])
  // The reply states no lifetime, so fallbackTtlSecs applies: 60 seconds are 60,000 ms, and the
  // check leaves 10,000 ms for a slow run.
  expect((await loadSourceCredential(source()))?.expiresAt).toBeGreaterThan(Date.now() + 50_000)

  await expire()
  answers = { '/renew': { status: 503, body: 'busy' } }
  expect(await tokens.ensureFreshToken(source())).toMatchObject({ success: false })
  // A 503 says nothing about the token, so the source stays connected and the user isn't sent to
  // sign in.
  expect(source().config.connectionStatus).toBe('connected')
  answers = { '/renew': { status: 401, body: 'old-token is not valid' } }
  // The service repeated the token in its reply. It must be masked, because the reason is saved in
  // the source's configuration and shown.
  const reason = 'Renew endpoint returned 401: *** is not valid'
  expect(await tokens.ensureFreshToken(source())).toEqual({ success: false, reason })
  expect(source().config).toMatchObject({ connectionStatus: 'needs_auth', isAuthenticated: false })
  // After the refusal the same token isn't tried again at once.
  expect(await tokens.ensureFreshToken(source())).toMatchObject({ rateLimited: true })
  // The refusal says nothing of a token that the user signs in with afterwards.
  await saveSourceCredential(source(), { value: 'other-token', expiresAt: 1 })
  answers = { '/renew': { body: { jwt: 'new-token' } } }
  expect(await tokens.ensureFreshToken(source())).toMatchObject({ success: true })
})

test('a request whose token was refused before its time goes out again with a new one', async () => {
  const source = await newSource('custom', {
    oauth: { authorizationUrl: `${origin}/go`, tokenUrl: `${origin}/token`, clientId: 'mine' },
  })
  await saveSourceCredential(source(), {
    value: 'first-token',
    refreshToken: 'refresh-1',
    expiresAt: Date.now() + 3_600_000,
  })
  // /orders refuses whatever token it gets, so the second attempt fails too. That shows the
  // request is repeated once and not without end.
  answers = { '/orders': { status: 401, body: 'who?' }, '/token': { body: RENEWED } }
  const getToken = new TokenRefreshManager().createTokenGetter(source())
  const api = { name: 'shop', baseUrl: origin, documentation: '', auth: { type: 'bearer' as const } }
  const { handler } = createApiTool(api, getToken)
  expect(await handler({ path: '/orders', method: 'GET' })).toMatchObject({ isError: true })
  // The order is the point: the refused call, the renewal without a bearer header, then the same
  // call with the new token.
  expect(seen.map(({ path, authorization }) => [path, authorization])).toEqual([
    ['/orders', 'Bearer first-token'],
    ['/token', undefined],
    ['/orders', 'Bearer second-token'],
  ])
})

test('no token is given back while a new one could not be kept', async () => {
  const source = await newSource('custom', { authType: 'bearer', renewEndpoint: { path: 'renew' } })
  await saveSourceCredential(source(), { value: 'old-token', expiresAt: 1 })
  // Makes the credential store refuse writes, as a full disk would.
  const save = vi.spyOn(getCredentialManager(), 'set').mockRejectedValue(new Error('The disk is full'))
  answers = { '/renew': { body: { access_token: 'new-token' } } }
  const tokens = new TokenRefreshManager()
  expect(await tokens.ensureFreshToken(source())).toEqual({ success: false, reason: 'The disk is full' })
  // Nothing was sent, so the store is tried before the renewal request. Otherwise the service
  // might retire the old token while the new one is lost.
  expect(seen).toEqual([])
  save.mockRestore()
  // The same manager succeeds as soon as the store works: a failed write doesn't count as a
  // refusal and brings no waiting time.
  expect(await tokens.ensureFreshToken(source())).toEqual({ success: true, token: 'new-token' })
})

test('what the user does while an old token is renewed counts', async () => {
  const source = await newSource('custom', { authType: 'bearer', renewEndpoint: { path: 'renew' } })
  // Runs act while a renewal is under way: the reply is held back, the request is awaited in seen,
  // act runs, and only then is the reply let go. Clearing seen at the end lets the next use wait
  // for exactly one request again.
  const renewDuring = async (act: () => Promise<void>) => {
    await saveSourceCredential(source(), { value: 'old-token', expiresAt: 1 })
    let release = () => {}
    isReleased = new Promise<void>((resolve) => (release = resolve))
    const renewal = new TokenRefreshManager().ensureFreshToken(source())
    await vi.waitFor(() => expect(seen).toHaveLength(1))
    await act()
    release()
    seen.length = 0
    return renewal
  }
  answers = { '/renew': { status: 401, body: '' } }
  // The refusal concerns old-token, but own-token has taken its place meanwhile. The caller gets
  // the user's token, and the source isn't marked as signed out.
  expect(await renewDuring(() => signInWithSecret(source(), 'own-token'))).toEqual({
    success: true,
    token: 'own-token',
  })
  expect(source().config.connectionStatus).toBe('connected')

  answers = { '/renew': { body: { access_token: 'new-token' } } }
  // The token of the former server is nothing for the one to which the source leads meanwhile.
  let renewals: unknown[] = []
  // Started inside act but awaited only after renewDuring: its reply is held by the same gate,
  // which opens when act has ended, so awaiting it there would hang.
  let second: Promise<unknown> | undefined
  await renewDuring(async () => {
    const baseUrl = origin.replace('127.0.0.1', 'localhost')
    saveSourceConfig(root, { ...source().config, api: { ...source().config.api!, baseUrl } })
    await saveSourceCredential(source(), { value: 'moved-token', expiresAt: 1 })
    second = new TokenRefreshManager().ensureFreshToken(source())
    await vi.waitFor(() => expect(seen).toHaveLength(2))
    // Copied now, because renewDuring empties seen before it returns.
    renewals = seen.map(({ authorization }) => authorization)
  })
  // The second renewal went out with its own token and did not join the one still running for the
  // former server.
  expect(renewals).toEqual(['Bearer old-token', 'Bearer moved-token'])
  // Lets its writes finish before the source is deleted in the next step.
  await second

  // Loaded beforehand, since a deleted source can't be loaded for the last check.
  const gone = source()
  expect(await renewDuring(() => deleteSource(root, gone.config.slug))).toMatchObject({ success: false })
  // The renewal got a good token, but storing it would leave a secret that a later source of the
  // same name could find.
  expect(await loadSourceCredential(gone)).toBeNull()
})
