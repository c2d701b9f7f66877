import type { FolderSourceConfig, LoadedSource } from './source-types'

function withoutSecrets(config: FolderSourceConfig): FolderSourceConfig {
  const { mcp, api } = config
  const { env: _env, headers: _headers, ...shownMcp } = mcp ?? {}
  const { defaultHeaders: _defaults, googleOAuthClientSecret: _secret, oauth, ...shownApi } = api ?? {}
  const { clientSecret: _clientSecret, ...shownOAuth } = oauth ?? {}
  return {
    ...config,
    ...(mcp && { mcp: shownMcp }),
    ...(api && { api: { ...shownApi, ...(oauth && { oauth: shownOAuth }) } as typeof api }),
  }
}

/** A source as pages get it: people keep keys in the configuration, too, and no page reads those fields. */
export function toPageSource(source: LoadedSource): LoadedSource {
  return { ...source, config: withoutSecrets(source.config) }
}
