/*
 * Stores, finds and deletes secrets through a list of storage backends, and tells whether stored
 * ones are usable. The storage methods first await `initialize`, which asks the candidates and
 * sorts the available ones by priority. Reads go down that list until a backend has the
 * credential, writes go to the first, deletes go to all. The typed getters and setters map their
 * fields onto one `StoredCredential`, with the main secret in `value`. `checkHealth` and
 * `isReadable` call `verify` directly, because ordinary reads hide a backend's failure.
 */
import { errorText } from '@lumet/core/error-text'
import { debug } from '@lumet/core/scoped-logger'
import { getDefaultLlmConnection, getLlmConnection } from '../config/connections/llm-connections'
import { LostFileError } from './credential-files'
import { credentialIdToAccount } from './credential-ids'
import {
  LLM_CREDENTIAL_TYPES,
  type CredentialHealthIssue,
  type CredentialHealthStatus,
  type CredentialId,
  type StoredCredential,
} from './credential-types'
import { SecureStorageBackend, type CredentialBackend, type CredentialFilter } from './secure-storage-backend'

export interface LlmOAuthTokens {
  accessToken: string
  refreshToken?: string
  /**
   * Milliseconds since the epoch, as it is compared with `Date.now()`.
   */
  expiresAt?: number
  idToken?: string
}

export interface IamCredentials {
  accessKeyId: string
  secretAccessKey: string
  region?: string
  sessionToken?: string
}

export interface ServiceAccount {
  serviceAccountJson: string
  projectId?: string
  region?: string
  email?: string
}

export interface WorkspaceOAuth {
  accessToken: string
  tokenType?: string
  clientId?: string
}

/** The access key pair of the warehouse's cloud, one for the whole installation. */
export interface CloudCredentials {
  accessKeyId: string
  accessKeySecret: string
  regionId: string
}

export const DEFAULT_CLOUD_REGION_ID = 'us-east-1'
/**
 * The name plays no part in storage: this type has no scope fields, so the account text is
 * `tavrel_cloud::global` with or without it.
 */
const CLOUD_ID: CredentialId = { type: 'tavrel_cloud', name: 'cloud-credentials' }
const EXPIRY_MARGIN_MS = 5 * 60 * 1000

let manager: CredentialManager | undefined

/** The one door to stored secrets. */
export function getCredentialManager(): CredentialManager {
  return (manager ??= new CredentialManager([new SecureStorageBackend()]))
}

export class CredentialManager {
  /**
   * Highest priority first. Empty until `initialize` has succeeded, so methods that use it must
   * await that first.
   */
  private backends: CredentialBackend[] = []
  private initialization: Promise<void> | undefined

  constructor(private readonly candidates: CredentialBackend[]) {}

  /**
   * Callers share one promise, which is set before anything is awaited, so simultaneous first
   * calls ask the backends once. A failure clears it before the callers see the error; otherwise
   * that rejection would be the answer for the rest of the manager's life.
   */
  initialize(): Promise<void> {
    this.initialization ??= this.findBackends().catch((error: unknown) => {
      this.initialization = undefined
      throw error
    })
    return this.initialization
  }

  private async findBackends(): Promise<void> {
    const available: CredentialBackend[] = []
    for (const backend of this.candidates) {
      if (!(await backend.isAvailable())) continue
      available.push(backend)
      debug(`[CredentialManager] Backend available: ${backend.name} (priority ${backend.priority})`)
    }
    // Assigned only when every candidate has answered, so a candidate that throws leaves no
    // half-filled list. Priorities 10 and 50 end up as 50, 10; equal ones keep the order of the
    // candidates.
    this.backends = available.sort((a, b) => b.priority - a.priority)
    const name = this.getActiveBackendName()
    debug(
      name
        ? `[CredentialManager] Using backend: ${name}`
        : '[CredentialManager] WARNING: No backend available.',
    )
  }

  /**
   * Doesn't start the manager itself: before `initialize` has finished it gives undefined, as it
   * does when no backend is available.
   */
  getActiveBackendName(): string | undefined {
    return this.backends[0]?.name
  }

  /**
   * The first backend that has the credential wins. Undefined may also mean that a backend failed,
   * since `attempt` swallows the error; `isReadable` tells the two apart.
   */
  async get(id: CredentialId): Promise<StoredCredential | undefined> {
    await this.initialize()
    for (const backend of this.backends) {
      const credential = await this.attempt('reading from', backend, () => backend.get(id))
      if (!credential) continue
      debug(`[CredentialManager] Found ${id.type} in ${backend.name}`)
      return credential
    }
    return undefined
  }

  /**
   * Writes to the backend of highest priority alone, the one that `get` asks first. Unlike a read,
   * a failed write reaches the caller, and there is no second choice.
   */
  async set(id: CredentialId, credential: StoredCredential): Promise<void> {
    await this.initialize()
    const [backend] = this.backends
    if (!backend) throw new Error('No writable credential backend available')
    await backend.set(id, credential)
    debug(`[CredentialManager] Saved ${id.type} to ${backend.name}`)
  }

  /** Fails when a backend does: who signs out must not believe that the secret is gone. */
  async delete(id: CredentialId): Promise<boolean> {
    await this.initialize()
    // Every backend is asked, since a copy left in a lower one would turn up again in `get`.
    // `allSettled` waits for all of them, so one failure doesn't hide how the others ended; the
    // first in priority order is then thrown.
    const results = await Promise.allSettled(this.backends.map((backend) => backend.delete(id)))
    const failure = results.find(({ status }) => status === 'rejected')
    if (failure) throw (failure as PromiseRejectedResult).reason
    return results.some((result) => result.status === 'fulfilled' && result.value)
  }

  async list(filter?: CredentialFilter): Promise<CredentialId[]> {
    await this.initialize()
    // Keyed by account text, because equal ids from two backends are different objects. The entry
    // of the higher priority stays.
    const found = new Map<string, CredentialId>()
    for (const backend of this.backends) {
      for (const id of (await this.attempt('listing from', backend, () => backend.list(filter))) ?? []) {
        const account = credentialIdToAccount(id)
        if (!found.has(account)) found.set(account, id)
      }
    }
    return [...found.values()]
  }

  /** False while stored credentials can't be read but may be at the next try: what is missing now is not gone. */
  async isReadable(): Promise<boolean> {
    await this.initialize()
    // `verify` must resolve to undefined for a backend that is well, because its result and a
    // caught error land in the same array. A `LostFileError` counts as readable: no later try will
    // bring that content back. Without backends the answer is true.
    const failures = await Promise.all(
      this.backends.map((backend) => backend.verify().catch((error: unknown) => error)),
    )
    return failures.every((error) => error === undefined || error instanceof LostFileError)
  }

  /** Deletes every credential, even those that can't be read. */
  async clear(): Promise<void> {
    await this.initialize()
    for (const backend of this.backends) await backend.clear()
  }

  /** A backend that fails is passed over. */
  private async attempt<T>(
    action: string,
    backend: CredentialBackend,
    work: () => Promise<T>,
  ): Promise<T | undefined> {
    try {
      // The `await` is needed: without it a rejection would leave the method uncaught.
      return await work()
    } catch (error) {
      debug(`[CredentialManager] Error ${action} ${backend.name}:`, error)
      return undefined
    }
  }

  async getLlmApiKey(connectionSlug: string): Promise<string | undefined> {
    // `||` rather than `??`, so that a stored empty key also counts as none.
    return (await this.get({ type: 'llm_api_key', connectionSlug }))?.value || undefined
  }

  async setLlmApiKey(connectionSlug: string, apiKey: string): Promise<void> {
    await this.set({ type: 'llm_api_key', connectionSlug }, { value: apiKey })
  }

  async deleteLlmApiKey(connectionSlug: string): Promise<boolean> {
    return this.delete({ type: 'llm_api_key', connectionSlug })
  }

  async getLlmOAuth(connectionSlug: string): Promise<LlmOAuthTokens | undefined> {
    const stored = await this.get({ type: 'llm_oauth', connectionSlug })
    if (!stored) return undefined
    const { value: accessToken, refreshToken, expiresAt, idToken } = stored
    return { accessToken, refreshToken, expiresAt, idToken }
  }

  async setLlmOAuth(connectionSlug: string, tokens: LlmOAuthTokens): Promise<void> {
    const { accessToken: value, refreshToken, expiresAt, idToken } = tokens
    await this.set({ type: 'llm_oauth', connectionSlug }, { value, refreshToken, expiresAt, idToken })
  }

  async getLlmIamCredentials(connectionSlug: string): Promise<IamCredentials | undefined> {
    const stored = await this.get({ type: 'llm_iam', connectionSlug })
    // The secret alone is of no use without its key id, so such an entry is treated as absent.
    if (!stored?.awsAccessKeyId) return undefined
    return {
      accessKeyId: stored.awsAccessKeyId,
      secretAccessKey: stored.value,
      region: stored.awsRegion,
      sessionToken: stored.awsSessionToken,
    }
  }

  async setLlmIamCredentials(connectionSlug: string, credentials: IamCredentials): Promise<void> {
    await this.set(
      { type: 'llm_iam', connectionSlug },
      {
        value: credentials.secretAccessKey,
        awsAccessKeyId: credentials.accessKeyId,
        awsRegion: credentials.region,
        awsSessionToken: credentials.sessionToken,
      },
    )
  }

  async getLlmServiceAccount(connectionSlug: string): Promise<ServiceAccount | undefined> {
    const stored = await this.get({ type: 'llm_service_account', connectionSlug })
    if (!stored) return undefined
    return {
      serviceAccountJson: stored.value,
      projectId: stored.gcpProjectId,
      region: stored.gcpRegion,
      email: stored.serviceAccountEmail,
    }
  }

  async setLlmServiceAccount(connectionSlug: string, account: ServiceAccount): Promise<void> {
    await this.set(
      { type: 'llm_service_account', connectionSlug },
      {
        value: account.serviceAccountJson,
        gcpProjectId: account.projectId,
        gcpRegion: account.region,
        serviceAccountEmail: account.email,
      },
    )
  }

  async deleteLlmCredentials(connectionSlug: string): Promise<void> {
    // Goes through all the types, whichever the connection uses now. Deleting one that isn't there
    // does no harm, but a failure ends the loop and reaches the caller.
    for (const type of LLM_CREDENTIAL_TYPES) await this.delete({ type, connectionSlug })
  }

  async getWorkspaceOAuth(workspaceId: string): Promise<WorkspaceOAuth | undefined> {
    const stored = await this.get({ type: 'workspace_oauth', workspaceId })
    return stored && { accessToken: stored.value, tokenType: stored.tokenType, clientId: stored.clientId }
  }

  async setWorkspaceOAuth(workspaceId: string, credentials: WorkspaceOAuth): Promise<void> {
    const { accessToken: value, tokenType, clientId } = credentials
    await this.set({ type: 'workspace_oauth', workspaceId }, { value, tokenType, clientId })
  }

  async deleteWorkspaceCredentials(workspaceId: string): Promise<void> {
    // An empty filter field would match the credentials of every workspace.
    if (!workspaceId) return
    // The ids come from the store, so this covers every type that carries a workspace: its
    // sign-in, its sources and its messaging.
    for (const id of await this.list({ workspaceId })) await this.delete(id)
  }

  async getCloudCredentials(): Promise<CloudCredentials | undefined> {
    const stored = await this.get(CLOUD_ID)
    if (!stored) return undefined
    // An entry with nothing but a value still gives a full object. The region uses `||`, so an
    // empty one becomes the default as well.
    return {
      accessKeyId: stored.awsAccessKeyId ?? '',
      accessKeySecret: stored.value ?? '',
      regionId: stored.awsRegion || DEFAULT_CLOUD_REGION_ID,
    }
  }

  async setCloudCredentials({ accessKeyId, accessKeySecret, regionId }: CloudCredentials): Promise<void> {
    await this.set(CLOUD_ID, { value: accessKeySecret, awsAccessKeyId: accessKeyId, awsRegion: regionId })
  }

  async deleteCloudCredentials(): Promise<boolean> {
    return this.delete(CLOUD_ID)
  }

  async hasCloudCredentials(): Promise<boolean> {
    return (await this.get(CLOUD_ID)) !== undefined
  }

  /** Early enough that a token doesn't run out on its way. */
  isExpired(credential: Pick<StoredCredential, 'expiresAt' | 'refreshToken'>): boolean {
    // With the margin of 300,000 ms, a token that has 4 minutes left is expired already and one
    // with 6 is not. A time of 0 counts as missing and goes on to the refresh token.
    if (credential.expiresAt) return Date.now() > credential.expiresAt - EXPIRY_MARGIN_MS
    if (!credential.refreshToken) return false
    debug('[CredentialManager] OAuth token missing expiresAt - treating as expired')
    return true
  }

  async hasLlmCredentials(
    _connectionSlug: string,
    authType: string,
    _providerType?: string,
  ): Promise<boolean> {
    return authType === 'none'
  }

  async hasLlmApiKeyCredential(connectionSlug: string): Promise<boolean> {
    return !!(await this.getLlmApiKey(connectionSlug))
  }

  /**
   * Usable means that it works now or can be renewed. A token without `expiresAt` passes here
   * although `isExpired` may call it expired; one past its time passes only with a refresh token.
   */
  async hasLlmOAuthCredential(connectionSlug: string, _providerType?: string): Promise<boolean> {
    const tokens = await this.getLlmOAuth(connectionSlug)
    if (!tokens) return false
    return !tokens.expiresAt || !this.isExpired(tokens) || !!tokens.refreshToken
  }

  async hasLlmIamCredential(connectionSlug: string): Promise<boolean> {
    const credentials = await this.getLlmIamCredentials(connectionSlug)
    return !!credentials?.accessKeyId && !!credentials.secretAccessKey
  }

  async hasLlmServiceAccountCredential(connectionSlug: string): Promise<boolean> {
    // An entry with an empty JSON text counts as none.
    return !!(await this.getLlmServiceAccount(connectionSlug))?.serviceAccountJson
  }

  async checkHealth(): Promise<CredentialHealthStatus> {
    try {
      await this.initialize()
      // A failure here ends the check: as long as the store can't be read, a missing credential
      // for the default connection would say nothing.
      for (const backend of this.backends) await backend.verify()
    } catch (error) {
      return { healthy: false, issues: [describeFailure(error)] }
    }
    const issues = await this.checkDefaultConnection()
    return { healthy: issues.length === 0, issues }
  }

  private async checkDefaultConnection(): Promise<CredentialHealthIssue[]> {
    try {
      const slug = getDefaultLlmConnection()
      const connection = slug === undefined ? undefined : getLlmConnection(slug)
      // The file may have been edited by hand, and so hold more than the type admits.
      const authType: string | undefined = connection?.authType
      // No default connection, or one that takes its credentials from the environment, needs
      // nothing from the store.
      if (!connection || !authType || authType === 'environment') return []
      if (await this.hasLlmCredentials(connection.slug, authType, connection.providerType)) return []
      const message = `No credentials found for default connection "${connection.name}".`
      return [{ type: 'no_default_credentials', message }]
    } catch {
      // A configuration that can't be loaded is no fault of the credentials, so it adds no issue.
      debug('[CredentialManager] Skipping default connection check - config not available')
      return []
    }
  }
}

/**
 * Sorts an error by the words in its text, so rewording a message thrown by a backend can change
 * the issue reported. Decryption is tested first and wins when both patterns match; everything
 * else is `file_corrupted`, and the second pattern only picks the message.
 */
function describeFailure(failure: unknown): CredentialHealthIssue {
  const error = errorText(failure)
  if (/decrypt|cipher|authentication tag/i.test(error)) {
    const message = 'Credentials from another machine detected. Please re-authenticate.'
    return { type: 'decryption_failed', message, error }
  }
  const message = /json|parse|unexpected/i.test(error)
    ? 'Credential file is corrupted. Please re-authenticate.'
    : 'Failed to read credentials. Please re-authenticate.'
  return { type: 'file_corrupted', message, error }
}
