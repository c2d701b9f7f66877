import { debug } from '@lumet/core/scoped-logger'
import { errorText } from '@lumet/core/error-text'
import { isRecord } from '@lumet/core/is-record'
import { getCredentialManager } from '../credentials/credential-manager'
import {
  SOURCE_CREDENTIAL_TYPES,
  type CredentialId,
  type StoredCredential,
} from '../credentials/credential-types'
import { isApiOAuthProvider } from './source-auth'
import type { LoadedSource } from './source-types'

export interface BasicCredential {
  username: string
  password: string
}

/** Values by the names of the headers that carry them. */
export type HeaderSet = Record<string, string>

/** A token or key, or several values that go together. */
export type ApiCredential = string | BasicCredential | HeaderSet

type SourceRef = Pick<LoadedSource, 'config' | 'workspaceId'>

const REFRESH_WINDOW_MS = 5 * 60_000

export function isBasicCredential(value: unknown): value is BasicCredential {
  return isRecord(value) && 'username' in value && 'password' in value
}

export function isMultiHeaderCredential(value: unknown): value is HeaderSet {
  return isRecord(value) && !isBasicCredential(value)
}

function getCredentialType({ config }: Pick<LoadedSource, 'config'>): CredentialId['type'] {
  const { type, mcp, api, provider } = config
  if (type === 'mcp') return mcp?.authType === 'bearer' ? 'source_bearer' : 'source_oauth'
  if (type !== 'api' || isApiOAuthProvider(provider)) return 'source_oauth'
  if (api?.authType === 'oauth') return 'source_oauth'
  if (api?.authType === 'bearer') return 'source_bearer'
  return api?.authType === 'basic' ? 'source_basic' : 'source_apikey'
}

export function getCredentialId(source: SourceRef): CredentialId {
  const { workspaceId, config } = source
  return { type: getCredentialType(source), workspaceId, sourceId: config.slug }
}

/** Where a source's secret may lie, the likely place first: a remote MCP server takes a token of either kind. */
function getCredentialIds(source: SourceRef): CredentialId[] {
  const id = getCredentialId(source)
  const { type, mcp } = source.config
  if (type !== 'mcp' || mcp?.transport === 'stdio' || mcp?.authType === 'none') return [id]
  return [id, { ...id, type: id.type === 'source_oauth' ? 'source_bearer' : 'source_oauth' }]
}

/** Of all the servers that the source's configuration sends its secret to. */
export function listOrigins({ config }: Pick<LoadedSource, 'config'>): string[] {
  const { type, mcp, api } = config
  const { baseUrl, oauth, renewEndpoint } = api ?? {}
  const renewUrl = renewEndpoint && URL.parse(renewEndpoint.path, baseUrl)?.href
  const addresses = type === 'mcp' ? [mcp?.url] : [baseUrl, oauth?.tokenUrl, renewUrl]
  // With a path behind it, also what is no address yet, such as `https://`, leads to some server.
  const origins = addresses.flatMap((address) => (address ? (URL.parse(address)?.origin ?? address) : []))
  return [...new Set(origins)]
}

export async function saveSourceCredential(source: SourceRef, credential: StoredCredential): Promise<void> {
  const id = getCredentialId(source)
  await getCredentialManager().set(id, { ...credential, origins: listOrigins(source) })
  debug(`[Sources] Saved ${id.type} of ${source.config.slug}`)
}

/** Not for a source that leads to another server since: whoever signed in did so to the former one. */
export async function loadSourceCredential(source: SourceRef): Promise<StoredCredential | null> {
  const origins = listOrigins(source)
  // An earlier version noted none. What it left for a source to which nobody has signed in was a deleted one's.
  const former = source.config.isAuthenticated ? origins : []
  for (const id of getCredentialIds(source)) {
    const credential = await getCredentialManager().get(id)
    if (!credential?.value) continue
    const { origins: known = former } = credential
    if (!origins.every((origin) => known.includes(origin))) continue
    if (!credential.origins) await noteOrigins(id, credential, origins)
    return credential
  }
  return null
}

/** Whoever signed in with an earlier version did so to the servers that the source has now, and to none that come later. */
async function noteOrigins(id: CredentialId, credential: StoredCredential, origins: string[]): Promise<void> {
  // It soon gets another token, which says so; meanwhile, this one must not take that one's place.
  if (credential.refreshToken) return
  try {
    await getCredentialManager().set(id, { ...credential, origins })
  } catch (error) {
    debug(`[Sources] The servers of ${id.type} can't be noted now: ${errorText(error)}`)
  }
}

/** Whether the user has to sign in for want of a secret, and not just because the store can't be read now. */
export async function isSourceCredentialGone(source: SourceRef): Promise<boolean> {
  return !(await loadSourceCredential(source)) && (await getCredentialManager().isReadable())
}

/** True when there was one. */
export async function deleteSourceCredential(source: SourceRef): Promise<boolean> {
  const deleted = await Promise.all(getCredentialIds(source).map((id) => getCredentialManager().delete(id)))
  return deleted.includes(true)
}

/** For a source that goes: its configuration may have changed since its secrets were saved. */
export async function clearSourceCredentials(workspaceId: string, sourceId: string): Promise<void> {
  for (const type of SOURCE_CREDENTIAL_TYPES) {
    await getCredentialManager().delete({ type, workspaceId, sourceId })
  }
}

export function isTokenExpired({ expiresAt }: StoredCredential): boolean {
  return !!expiresAt && Date.now() > expiresAt
}

export function isTokenDue({ expiresAt }: StoredCredential): boolean {
  return !!expiresAt && Date.now() > expiresAt - REFRESH_WINDOW_MS
}

/** The stored token as long as it holds. */
export async function getSourceToken(source: SourceRef): Promise<string | null> {
  const credential = await loadSourceCredential(source)
  return credential && !isTokenExpired(credential) ? credential.value : null
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/** The stored secret in the shape in which the source's requests carry it. */
export async function getApiCredential(source: SourceRef): Promise<ApiCredential | null> {
  const credential = await loadSourceCredential(source)
  if (!credential) return null
  const { api, mcp } = source.config
  const headerNames = api?.headerNames ?? mcp?.headerNames ?? []
  const parsed = parseJson(credential.value)
  if (headerNames.length > 0 && isRecord(parsed) && headerNames.every((name) => name in parsed)) {
    return parsed as HeaderSet
  }
  // Many APIs take a key as the user's name, and no password.
  if (api?.authType === 'basic' && isBasicCredential(parsed) && parsed.username) return parsed
  return credential.value
}
