/*
 * Types the steps of signing in to a source. Starting answers with the address to open and the
 * pair that identifies the flow; completing sends that pair back with the code, and cancelling
 * sends it without one. Revoking needs no flow and goes by the source's slug.
 */
import type { OAuthCallback } from '../../oauth/redirect-uri'
import { call } from '../contract'

/** A sign-in that the server waits to complete. */
export interface OAuthFlow {
  flowId: string
  /**
   * Has to be kept along with `flowId` from the start of the flow, since both completing and
   * cancelling require the two.
   */
  state: string
}

/**
 * A failed completion may resolve with `success: false` instead of rejecting, and `error` is
 * optional, so a caller needs a message of its own to fall back on.
 */
export const OAUTH = {
  startOAuth:
    call<
      (
        request: { sourceSlug: string; sessionId?: string; authRequestId?: string } & OAuthCallback,
      ) => Promise<OAuthFlow & { authUrl: string }>
    >('oauth:start'),
  completeOAuth:
    call<
      (flow: OAuthFlow & { code: string }) => Promise<{ success: boolean; email?: string; error?: string }>
    >('oauth:complete'),
  cancelOAuth: call<(flow: OAuthFlow) => Promise<void>>('oauth:cancel'),
  revokeOAuth: call<(source: { sourceSlug: string }) => Promise<{ success: true }>>('oauth:revoke'),
}
