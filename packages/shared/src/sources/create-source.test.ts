/*
 * Takes sources through creation, sign-in, copying, damage and deletion, with real folders and the
 * real credential store. All tests share one workspace, so folders and secrets left by one are
 * seen by the next, and the order of the tests matters. The later tests change the address or the
 * kind of sign-in on a loaded source, without saving it, to see which secret is given out.
 */
import { cpSync, existsSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { getCredentialManager } from '../credentials/credential-manager'
import { removeWithCopy } from '../utils/good-copy'
import { onStorageProblem, type StorageProblem } from '../utils/storage-problems'
import { createSource, generateSourceSlug, type NewSource } from './create-source'
import { deleteSource, markSourceAuthenticated, markSourceNeedsReauth } from './save-source'
import { getApiCredential, getCredentialId, getSourceToken, saveSourceCredential } from './source-credentials'
import { loadSource, loadWorkspaceSources } from './source-folders'
import { getSourcesBySlugs, isSourceUsable } from './source-lookup'

const root = mkdtempSync(join(homedir(), 'workspace-'))
const API: NewSource = {
  name: 'My API (v2)',
  provider: 'custom',
  type: 'api',
  icon: '🐟',
  api: { baseUrl: 'https://api.example/v2', authType: 'basic' },
}

// The third name shows why hyphens are trimmed after the cut: 49 letters, a hyphen and "b" are cut
// to 50 characters, which leaves a hyphen at the end. "!?" shrinks to nothing and gets the
// fallback. "Tavrel" and "session" are reserved, while "Taken" meets the folder made below.
test.each([
  ['My API (v2)', 'my-api-v2'],
  ['!?', 'source'],
  [`${'a'.repeat(49)} b`, 'a'.repeat(49)],
  ['Tavrel', 'tavrel-2'],
  ['session', 'session-2'],
  ['Taken', 'taken-2'],
])('a source called %j gets the slug %j', (name, slug) => {
  mkdirSync(join(root, 'sources', 'taken'), { recursive: true })
  expect(generateSourceSlug(root, name)).toBe(slug)
})

// Expects no secret in the whole workspace at the end, so a test placed before it must not leave
// one behind.
test('a source is created, signed in to, signed out of and deleted with its secrets', async () => {
  const { slug } = await createSource(root, API)
  const load = () => loadSource(root, slug)!
  expect(load().guide).toMatchObject({ guidelines: '(Add usage guidelines here)' })
  // An enabled source with basic authentication is not usable before it is marked as
  // authenticated.
  expect(isSourceUsable(load())).toBe(false)

  // For basic authentication, the stored value is JSON with both parts. It comes back as an
  // object, and an empty password is kept.
  await saveSourceCredential(load(), { value: '{"username":"key","password":""}' })
  markSourceAuthenticated(root, slug)
  expect(isSourceUsable(load())).toBe(true)
  expect(await getApiCredential(load())).toEqual({ username: 'key', password: '' })
  // Secrets live in the credential store and not in the source's folder.
  expect(readFileSync(join(load().folderPath, 'config.json'), 'utf8')).not.toContain('username')

  markSourceNeedsReauth(root, slug, 'Signed out by user')
  expect(load().config).toMatchObject({ isAuthenticated: false, connectionStatus: 'needs_auth' })

  // Loaded before the deletion, since the secret is looked up by the source's record and the
  // folder is gone afterwards.
  const source = load()
  await deleteSource(root, slug)
  expect(loadSource(root, slug)).toBeNull()
  expect(await getSourceToken(source)).toBeNull()
  expect(await getCredentialManager().list({ workspaceId: source.workspaceId })).toEqual([])
  await expect(deleteSource(root, '../sessions')).rejects.toThrow('Invalid source slug: "../sessions"')
})

// The config is checked before anything is written, so a refused record leaves no folder behind.
test('a record without the block of its type creates nothing', async () => {
  await expect(createSource(root, { ...API, name: 'bare', api: undefined })).rejects.toThrow(
    'Invalid source config: root: Config must include type-specific configuration (mcp, api, or local)',
  )
  expect(existsSync(join(root, 'sources', 'bare'))).toBe(false)
})

test('a path below the home folder is kept so that it can move to another one', async () => {
  const path = join(homedir(), 'notes')
  const { slug } = await createSource(root, { ...API, name: 'Notes', type: 'local', local: { path } })
  const file = join(root, 'sources', slug, 'config.json')
  // On disk the home folder is written as "~"; loading puts the current home folder back in.
  expect(JSON.parse(readFileSync(file, 'utf8'))).toMatchObject({ local: { path: '~/notes' } })
  expect(loadSource(root, slug)?.config.local?.path).toBe(path)
  const find = () =>
    getSourcesBySlugs(root, ['lumet-agents-docs', 'missing', slug]).map(({ config }) => config.slug)
  // The damaged file is still answered for, by the good copy kept of it. Once removeWithCopy has
  // taken away that copy too, the same damage makes the source disappear.
  writeFileSync(file, '{')
  expect(find()).toEqual(['lumet-agents-docs', slug])
  removeWithCopy(file)
  writeFileSync(file, '{')
  expect(find()).toEqual(['lumet-agents-docs'])
})

test('a source that was copied with its folder is one of its own', async () => {
  const { slug } = await createSource(root, { ...API, name: 'Billing' })
  const { folderPath } = loadSource(root, slug)!
  // The copied config.json still carries the slug of the original, so the folder's name has to
  // decide which source is meant.
  cpSync(folderPath, `${folderPath}-test`, { recursive: true })
  markSourceAuthenticated(root, 'billing-test')
  expect([slug, 'billing-test'].map((each) => loadSource(root, each)!.config.isAuthenticated)).toEqual([
    undefined,
    true,
  ])
  // Uses the slug from the loaded config on purpose: were it still that of the original, this
  // would delete the wrong folder.
  await deleteSource(root, loadSource(root, 'billing-test')!.config.slug)
  expect([`${folderPath}-test`, folderPath].map((path) => existsSync(path))).toEqual([false, true])
})

test('a source that a typing error leaves out of the list is told of', () => {
  const folder = join(root, 'sources/mistyped')
  mkdirSync(folder)
  // The comma before the brace makes this invalid JSON.
  writeFileSync(join(folder, 'config.json'), '{"name":"Mistyped",}')
  const problems: StorageProblem[] = []
  const stop = onStorageProblem((problem) => void problems.push(problem))
  loadWorkspaceSources(root)
  stop()
  // Looks for one entry rather than the whole list, because the damaged config of the "Notes" test
  // is still in the same workspace.
  expect(problems).toContainEqual({ kind: 'left-out', path: join(folder, 'config.json') })
})

test('a secret goes to no address that only begins like one of its own', async () => {
  const api = { ...API.api!, authType: 'bearer' as const }
  const { slug } = await createSource(root, { ...API, name: 'Mail', api })
  const source = loadSource(root, slug)!
  const leadTo = (config: object) => ({ ...source, config: { ...source.config, ...config } })
  await saveSourceCredential(source, { value: 'key' })
  // Even without slashes, URL parsers read this as the host other.example.
  const other = 'https:other.example'
  // Each record changes one place that a secret could be sent to: the base address, the token
  // address and the MCP server.
  for (const config of [
    // The path of each request would name the server.
    { api: { ...api, baseUrl: 'https://' } },
    { api: { ...api, oauth: { tokenUrl: other } } },
    { type: 'mcp', mcp: { url: other, authType: 'bearer' } },
  ])
    expect(await getSourceToken(leadTo(config))).toBeNull()
  // A relative path stays on the source's own server, so the key is still given out.
  expect(await getSourceToken(leadTo({ api: { ...api, renewEndpoint: { path: 'renew' } } }))).toBe('key')

  // Earlier versions noted no addresses.
  await getCredentialManager().set(getCredentialId(source), { value: 'old' })
  // Stored directly in the credential manager, this secret has no addresses noted with it. A
  // source marked as authenticated still gets it, but not once its base address names another
  // host.
  expect(await getSourceToken(leadTo({ isAuthenticated: true }))).toBe('old')
  const moved = { isAuthenticated: true, api: { ...api, baseUrl: 'https://other.example' } }
  expect(await getSourceToken(leadTo(moved))).toBeNull()
})

test('a remote MCP server takes the token of either kind, the configured one first', async () => {
  const { slug } = await createSource(root, {
    ...API,
    name: 'Wiki',
    type: 'mcp',
    mcp: { url: 'https://wiki.example/mcp', authType: 'oauth' },
  })
  const source = loadSource(root, slug)!
  // The same source with the other kind of sign-in. The kind decides where a secret is saved, so
  // both can be held at once.
  const bearer = {
    ...source,
    config: { ...source.config, mcp: { ...source.config.mcp, authType: 'bearer' as const } },
  }
  await saveSourceCredential(bearer, { value: 'typed' })
  // Nothing is saved for OAuth yet, so the typed token serves.
  expect(await getSourceToken(source)).toBe('typed')
  await saveSourceCredential(source, { value: 'signed-in', expiresAt: Date.now() + 60_000 })
  expect(await getSourceToken(source)).toBe('signed-in')
  expect(await getSourceToken(bearer)).toBe('typed')
  await saveSourceCredential(source, { value: 'signed-in', expiresAt: Date.now() - 1 })
  // An expired OAuth token gives null; there is no falling back to the typed one, which is still
  // stored.
  expect(await getSourceToken(source)).toBeNull()
})
