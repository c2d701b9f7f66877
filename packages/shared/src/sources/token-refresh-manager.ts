/*
 * Hands out the access tokens of sources and renews them when they are due. Both ways in begin
 * with the stored credential: ensureFreshToken serves requests not yet sent, renewRefusedToken
 * those a server has turned down, and createTokenGetter joins the two in one function. Both renew
 * through the same private method, which notes a refusal in a map shared by the whole instance.
 * After a failed renewal only a TokenRefusedError starts the cooldown or marks the source as
 * needing a new sign-in; other errors leave the next call free to try again.
 */
import { errorText } from '@lumet/core/error-text'
import { joinScopes } from '../oauth/join-scopes'
import { TokenRefusedError } from '../oauth/token-refusal'
import type { StoredCredential } from '../credentials/credential-types'
import { refreshSourceToken } from './refresh-source-token'
import type { TokenGetter } from './rest/api-tool'
import { markSourceAuthenticated, markSourceNeedsReauth } from './save-source'
import { hasRenewEndpoint, isRefreshableSource } from './source-auth'
import {
  isSourceCredentialGone,
  isTokenDue,
  isTokenExpired,
  loadSourceCredential,
  saveSourceCredential,
} from './source-credentials'
import type { LoadedSource } from './source-types'

export type TokenRefreshResult =
  { success: true; token: string } | { success: false; reason: string; rateLimited?: true }

/**
 * 300,000 ms: a refusal noted at 12:00 holds back further tries until 12:05.
 */
const COOLDOWN_MS = 5 * 60_000

/** Keeps the tokens of one session's sources fresh, and leaves a source alone for a while that refused one. */
export class TokenRefreshManager {
  /**
   * By slug and in memory only. An entry whose time has run out stays until a success clears it or
   * a new refusal overwrites it; isInCooldown goes by the time.
   */
  private readonly failures = new Map<string, { at: number; credential: string }>()

  constructor(private readonly log: (text: string) => void = () => {}) {}

  clearCooldown(slug: string): void {
    this.failures.delete(slug)
  }

  private recordFailure(slug: string, credential: StoredCredential): void {
    this.failures.set(slug, { at: Date.now(), credential: keyOf(credential) })
  }

  /** Only as long as the source has what was refused: who signs in anew begins afresh. */
  private isInCooldown(slug: string, credential: StoredCredential): boolean {
    const failure = this.failures.get(slug)
    // Without an entry the left side is undefined and equals no key, so failure.at is read only
    // where an entry exists.
    return failure?.credential === keyOf(credential) && Date.now() < failure.at + COOLDOWN_MS
  }

  private async needsRefresh(source: LoadedSource): Promise<boolean> {
    const credential = await loadSourceCredential(source)
    if (!credential || !(credential.refreshToken || hasRenewEndpoint(source))) return false
    if (this.isInCooldown(source.config.slug, credential)) return false
    // Without an expiry nothing tells how long the token holds, so it counts as due, as in
    // ensureFreshToken.
    return !credential.expiresAt || isTokenDue(credential)
  }

  async ensureFreshToken(source: LoadedSource): Promise<TokenRefreshResult> {
    const { slug } = source.config
    const credential = await loadSourceCredential(source)
    if (!credential) {
      const reason = `No token for ${slug}`
      // An empty load alone isn't enough to ask the user for a new sign-in; the source is marked
      // only when this second check confirms it.
      if (await isSourceCredentialGone(source)) {
        markSourceNeedsReauth(source.workspaceRootPath, slug, reason)
      }
      return { success: false, reason }
    }
    const { value: token, refreshToken, expiresAt } = credential
    const isRenewable = !!refreshToken || hasRenewEndpoint(source)
    // A token that can't be renewed is handed out even when it has expired, and one that isn't due
    // is used as it is.
    if (!isRenewable || (expiresAt && !isTokenDue(credential))) return { success: true, token }
    // A token can be due and not yet expired: it then still serves if the renewal fails or has to
    // wait. With no expiry known this is false.
    const holds = !!expiresAt && !isTokenExpired(credential)
    if (this.isInCooldown(slug, credential)) {
      if (holds) return { success: true, token }
      return { success: false, reason: 'Rate limited after recent failure', rateLimited: true }
    }
    try {
      return { success: true, token: await this.renew(source, credential) }
    } catch (error) {
      const reason = errorText(error)
      const isRefused = error instanceof TokenRefusedError
      // With no expiry known, a failure such as a broken connection says nothing against the old
      // token, so it is used; a refusal does, and falls through.
      if (holds || (!isRefused && !expiresAt)) return { success: true, token }
      if (isRefused) markSourceNeedsReauth(source.workspaceRootPath, slug, `Token refresh failed: ${reason}`)
      return { success: false, reason }
    }
  }

  /**
   * Takes the credential its caller loaded, so that a refusal is noted against that one and not
   * one saved meanwhile. Errors are thrown on, as each caller answers them differently.
   */
  private async renew(source: LoadedSource, credential: StoredCredential): Promise<string> {
    const { slug } = source.config
    try {
      const renewed = await refreshSourceToken(source)
      this.log(`[TokenRefresh] Refreshed the token of ${slug}`)
      this.clearCooldown(slug)
      // Catches its own errors; one thrown from here would be taken for a failed renewal although
      // the new token is there.
      markAuthenticated(source)
      return renewed
    } catch (error) {
      this.log(`[TokenRefresh] Failed for ${slug}: ${errorText(error)}`)
      if (error instanceof TokenRefusedError) this.recordFailure(slug, credential)
      throw error
    }
  }

  /**
   * Gives a token to try in place of the refused one, or undefined when there is none to offer.
   */
  async renewRefusedToken(
    source: LoadedSource,
    refused: string,
    missingScope?: string,
  ): Promise<string | undefined> {
    const credential = await loadSourceCredential(source)
    if (!credential) return undefined
    // Another chat has renewed it, or the user has signed in again.
    if (credential.value !== refused && !isTokenExpired(credential)) return credential.value
    if (missingScope !== undefined) {
      // A renewed one would lack it, too.
      const addedScope = joinScopes(credential.addedScope, missingScope)
      await saveSourceCredential(source, { ...credential, addedScope, lacksScope: true })
      return undefined
    }
    const { slug } = source.config
    // A renew endpoint is no help here, since it takes the current token, which has just been
    // refused.
    if (!credential.refreshToken || this.isInCooldown(slug, credential)) return undefined
    try {
      // The await keeps a rejection inside this try; a bare returned promise would pass the catch
      // by.
      return await this.renew(source, credential)
    } catch (error) {
      if (error instanceof TokenRefusedError) {
        markSourceNeedsReauth(source.workspaceRootPath, slug, `Token refresh failed: ${errorText(error)}`)
      }
      return undefined
    }
  }

  async getSourcesNeedingRefresh(sources: LoadedSource[]): Promise<LoadedSource[]> {
    const candidates = sources.filter(isRefreshableSource)
    // Results come in the order of the candidates, so the index below matches each answer to its
    // source.
    const isDue = await Promise.all(candidates.map((source) => this.needsRefresh(source)))
    return candidates.filter((_source, i) => isDue[i])
  }

  async refreshSources(sources: LoadedSource[]): Promise<{
    refreshed: LoadedSource[]
    failed: { source: LoadedSource; reason: string }[]
  }> {
    const results = await Promise.all(
      sources.map(async (source) => ({ source, result: await this.ensureFreshToken(source) })),
    )
    // A source that needed no renewal counts as refreshed too. One in cooldown without a usable
    // token is in neither list, so its failure isn't reported again and again.
    return {
      refreshed: results.filter(({ result }) => result.success).map(({ source }) => source),
      failed: results.flatMap(({ source, result }) =>
        result.success || result.rateLimited ? [] : { source, reason: result.reason },
      ),
    }
  }

  /** For a tool that asks before each of its requests. */
  createTokenGetter(source: LoadedSource): TokenGetter {
    return async (refused) => {
      if (refused !== undefined) return (await this.renewRefusedToken(source, refused)) ?? refused
      const result = await this.ensureFreshToken(source)
      if (!result.success) throw new Error(result.reason)
      return result.token
    }
  }
}

/**
 * The refresh token comes first because it can stay the same while the access token changes.
 */
const keyOf = ({ value, refreshToken }: StoredCredential): string => refreshToken ?? value

/** The token is there and holds, even where the source's configuration can't say so. */
function markAuthenticated({ workspaceRootPath, config }: LoadedSource): void {
  const isMarked =
    config.isAuthenticated && config.connectionStatus === 'connected' && !config.connectionError
  if (isMarked) return
  try {
    // Saved before the object is changed: if this throws, the object stays unmarked and the next
    // renewal tries again.
    markSourceAuthenticated(workspaceRootPath, config.slug)
    Object.assign(config, {
      isAuthenticated: true,
      connectionStatus: 'connected',
      connectionError: undefined,
    })
  } catch {
    // The next one who saves the source learns what is wrong with it.
  }
}
