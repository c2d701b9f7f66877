import { errorText } from '@lumet/core/error-text'
import { TokenRefusedError } from '../oauth/token-refusal'
import { refreshSourceToken } from './refresh-source-token'
import type { TokenGetter } from './rest/api-tool'
import { markSourceAuthenticated, markSourceNeedsReauth } from './save-source'
import { hasRenewEndpoint, isRefreshableSource } from './source-auth'
import {
  isSourceCredentialGone,
  isTokenDue,
  isTokenExpired,
  loadSourceCredential,
} from './source-credentials'
import type { LoadedSource } from './source-types'

export type TokenRefreshResult =
  { success: true; token: string } | { success: false; reason: string; rateLimited?: true }

const COOLDOWN_MS = 5 * 60_000

/** Keeps the tokens of one session's sources fresh, and leaves a source alone for a while that refused one. */
export class TokenRefreshManager {
  private readonly failedAt = new Map<string, number>()

  constructor(private readonly log: (text: string) => void = () => {}) {}

  clearCooldown(slug: string): void {
    this.failedAt.delete(slug)
  }

  private isInCooldown(slug: string): boolean {
    return Date.now() < (this.failedAt.get(slug) ?? -Infinity) + COOLDOWN_MS
  }

  private async needsRefresh(source: LoadedSource): Promise<boolean> {
    const credential = await loadSourceCredential(source)
    if (!credential || !(credential.refreshToken || hasRenewEndpoint(source))) return false
    return !credential.expiresAt || isTokenDue(credential)
  }

  async ensureFreshToken(source: LoadedSource): Promise<TokenRefreshResult> {
    const { slug } = source.config
    const credential = await loadSourceCredential(source)
    if (!credential) {
      const reason = `No token for ${slug}`
      if (await isSourceCredentialGone(source)) {
        markSourceNeedsReauth(source.workspaceRootPath, slug, reason)
      }
      return { success: false, reason }
    }
    const { value: token, refreshToken, expiresAt } = credential
    const isRenewable = !!refreshToken || hasRenewEndpoint(source)
    if (!isRenewable || (expiresAt && !isTokenDue(credential))) return { success: true, token }
    const holds = !!expiresAt && !isTokenExpired(credential)
    if (this.isInCooldown(slug)) {
      if (holds) return { success: true, token }
      return { success: false, reason: 'Rate limited after recent failure', rateLimited: true }
    }
    try {
      const renewed = await refreshSourceToken(source)
      this.log(`[TokenRefresh] Refreshed the token of ${slug}`)
      this.clearCooldown(slug)
      markAuthenticated(source)
      return { success: true, token: renewed }
    } catch (error) {
      const reason = errorText(error)
      const isRefused = error instanceof TokenRefusedError
      this.log(`[TokenRefresh] Failed for ${slug}: ${reason}`)
      if (isRefused) this.failedAt.set(slug, Date.now())
      if (holds || (!isRefused && !expiresAt)) return { success: true, token }
      if (isRefused) markSourceNeedsReauth(source.workspaceRootPath, slug, `Token refresh failed: ${reason}`)
      return { success: false, reason }
    }
  }

  async getSourcesNeedingRefresh(sources: LoadedSource[]): Promise<LoadedSource[]> {
    const candidates = sources.filter(
      (source) => isRefreshableSource(source) && !this.isInCooldown(source.config.slug),
    )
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
    return {
      refreshed: results.filter(({ result }) => result.success).map(({ source }) => source),
      failed: results.flatMap(({ source, result }) =>
        result.success || result.rateLimited ? [] : { source, reason: result.reason },
      ),
    }
  }

  /** For a tool that asks before each of its requests. */
  createTokenGetter(source: LoadedSource): TokenGetter {
    return async () => {
      const result = await this.ensureFreshToken(source)
      if (!result.success) throw new Error(result.reason)
      return result.token
    }
  }
}

/** The token is there and holds, even where the source's configuration can't say so. */
function markAuthenticated({ workspaceRootPath, config }: LoadedSource): void {
  const isMarked =
    config.isAuthenticated && config.connectionStatus === 'connected' && !config.connectionError
  if (isMarked) return
  try {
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
