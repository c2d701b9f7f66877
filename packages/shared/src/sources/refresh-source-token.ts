import type { StoredCredential } from '../credentials/credential-types'
import { TokenRefusedError } from '../oauth/token-refusal'
import { renewApiToken } from './renew-token'
import { hasRenewEndpoint } from './source-auth'
import { loadSourceCredential, saveSourceCredential } from './source-credentials'
import type { LoadedSource } from './source-types'

/** One a source: a server that replaces its refresh tokens refuses the second who comes with the old one. */
const pendingRefreshes = new Map<string, Promise<string>>()

/** Gives the new token, which is stored by then. A refusal fails with a `TokenRefusedError`. */
export function refreshSourceToken(source: LoadedSource): Promise<string> {
  const key = `${source.workspaceRootPath}\n${source.config.slug}`
  const pending = pendingRefreshes.get(key)
  if (pending) return pending
  const refresh = doRefresh(source).finally(() => pendingRefreshes.delete(key))
  pendingRefreshes.set(key, refresh)
  return refresh
}

async function doRefresh(source: LoadedSource): Promise<string> {
  const credential = await loadSourceCredential(source)
  if (!credential) throw new TokenRefusedError('No credentials are stored')
  const renewed = await requestToken(source, credential)
  await saveSourceCredential(source, renewed)
  return renewed.value
}

async function requestToken(source: LoadedSource, credential: StoredCredential): Promise<StoredCredential> {
  const { api } = source.config
  if (api && hasRenewEndpoint(source)) return renewApiToken(api, credential)
  throw new TokenRefusedError('The token can not be renewed')
}
