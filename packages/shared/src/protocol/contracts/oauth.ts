import { call } from '../contract'

/** A sign-in that the server waits to complete. */
export interface OAuthFlow {
  flowId: string
  state: string
}

/** Where the browser comes back to: a port of this machine, or an address. */
type Callback = { callbackPort: number } | { callbackUrl: string }

export const OAUTH = {
  startOAuth:
    call<
      (
        request: { sourceSlug: string; sessionId?: string; authRequestId?: string } & Callback,
      ) => Promise<OAuthFlow & { authUrl: string }>
    >('oauth:start'),
  completeOAuth:
    call<
      (flow: OAuthFlow & { code: string }) => Promise<{ success: boolean; email?: string; error?: string }>
    >('oauth:complete'),
  cancelOAuth: call<(flow: OAuthFlow) => Promise<void>>('oauth:cancel'),
  revokeOAuth: call<(source: { sourceSlug: string }) => Promise<{ success: true }>>('oauth:revoke'),
}
