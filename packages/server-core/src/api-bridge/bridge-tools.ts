/*
 * Turns a source from the bridge's configuration into one tool that calls a REST API.
 * createBridgeTool gives createApiTool a description of the API and a callback for the credential.
 * The callback goes through readCredential to the token file, so the file is read when the
 * callback runs and not when the tool is made. A source without a usable token therefore still
 * becomes a tool, and the error comes from the callback.
 */
import { cutText } from '@lumet/core/cut-text'
import type { LocalTool } from '@lumet/shared/mcp/local-server'
import { createApiTool } from '@lumet/shared/sources/rest/api-tool'
import type { ApiAuth } from '@lumet/shared/sources/rest/build-request'
import { isBasicCredential, type ApiCredential } from '@lumet/shared/sources/source-credentials'
import { readJsonFileSync } from '@lumet/shared/utils/json-files'
import { homedir } from 'node:os'
import { join } from 'node:path'

/** A source as the bridge's configuration file names it. */
export interface BridgeSource {
  slug: string
  name: string
  baseUrl: string
  authType: string
  authScheme?: string
  headerName?: string
  queryParam?: string
  defaultHeaders?: Record<string, string>
  /** The name of the workspace's folder. */
  workspaceId: string
  guideRaw?: string
}

const MAX_GUIDE_LENGTH = 2000
const RESPONSE_TIMEOUT_MS = 30_000

/** Whoever starts the bridge keeps the tokens in these files, and renews them there. */
function readCachedToken({ workspaceId, slug }: BridgeSource): string {
  const path = join(
    homedir(),
    '.lumet-dadud/workspaces',
    workspaceId,
    'sources',
    slug,
    '.credential-cache.json',
  )
  try {
    const { value, expiresAt } = readJsonFileSync(path) as { value?: string; expiresAt?: number }
    // Without expiresAt, or with 0, a value counts as lasting. With expiresAt 1, a millisecond
    // into 1970, it is dropped.
    return value && !(expiresAt && expiresAt < Date.now()) ? value : ''
  } catch {
    // A failed read gives the same answer as an expired token, so readCredential has a single case
    // to check.
    return ''
  }
}

function parseBasic(value: string): ApiCredential {
  try {
    const pair: unknown = JSON.parse(value)
    // JSON that isn't such a pair falls through to the plain form, just as text that doesn't
    // parse.
    if (isBasicCredential(pair)) return pair
  } catch {
    // The plain form, a name and a password with a colon between them.
  }
  // Only the first colon splits, so a password may hold more of them: 'ana:a:b' gives 'ana' and
  // 'a:b'.
  const colon = value.indexOf(':')
  return { username: value.slice(0, colon), password: value.slice(colon + 1) }
}

function readCredential(source: BridgeSource): ApiCredential {
  const value = readCachedToken(source)
  if (!value && source.authType !== 'none') {
    throw new Error(
      `Authentication required for ${source.name}. Please authenticate the source in Orvan Code settings.`,
    )
  }
  return source.authType === 'basic' ? parseBasic(value) : value
}

/**
 * A guide of exactly 2000 characters stays whole. The notice is added after the cut and doesn't
 * count towards the limit.
 */
function shortenGuide(guide = ''): string {
  if (guide.length <= MAX_GUIDE_LENGTH) return guide
  return `${cutText(guide, MAX_GUIDE_LENGTH)}\n\n[Guide truncated - see source guide.md for full documentation]`
}

export function createBridgeTool(source: BridgeSource, sessionPath: string | undefined): LocalTool {
  const { slug, baseUrl, defaultHeaders, guideRaw, authType, authScheme, queryParam } = source
  const headerName = source.headerName ?? 'X-API-Key'
  return createApiTool(
    {
      name: slug,
      baseUrl,
      defaultHeaders,
      documentation: shortenGuide(guideRaw),
      auth: { type: authType, authScheme, headerName, queryParam } as ApiAuth,
    },
    () => Promise.resolve(readCredential(source)),
    { sessionPath, responseTimeoutMs: RESPONSE_TIMEOUT_MS },
  )
}
