import { isRecord } from '@lumet/core/is-record'
import { debug } from '@lumet/core/scoped-logger'
import { mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { validateSourceConfig } from '../config/validation/validate-source'
import type { StoredCredential } from '../credentials/credential-types'
import { atomicWriteFileSync } from '../utils/json-files'
import { toPortablePath } from '../utils/paths'
import { replaceStoredJson } from '../utils/stored-json'
import {
  clearSourceCredentials,
  isTokenExpired,
  listOrigins,
  loadSourceCredential,
  saveSourceCredential,
} from './source-credentials'
import { loadSourceConfig } from './source-folders'
import { getSourcePath } from './source-paths'
import type { FolderSourceConfig, LoadedSource, SourceGuide } from './source-types'
import { findWorkspaceSlug } from '../config/workspaces/find-workspace-slug'

/** Throws, and writes nothing, when the record breaks the rules. */
export function saveSourceConfig(workspaceRoot: string, config: FolderSourceConfig): void {
  const issues = validateSourceConfig(config).errors.map(({ path, message }) => `${path}: ${message}`)
  if (issues.length > 0) {
    debug('[saveSourceConfig] Validation failed:', issues)
    throw new Error(`Invalid source config: ${issues.join(', ')}`)
  }
  const folder = getSourcePath(workspaceRoot, config.slug)
  const saved: FolderSourceConfig = { ...config, updatedAt: Date.now() }
  if (config.type === 'local' && config.local) {
    saved.local = { ...config.local, path: toPortablePath(config.local.path) }
  }
  mkdirSync(folder, { recursive: true })
  replaceStoredJson(join(folder, 'config.json'), saved, isRecord, { keepsCopy: true })
}

export function saveSourceGuide(workspaceRoot: string, slug: string, guide: Pick<SourceGuide, 'raw'>): void {
  const folder = getSourcePath(workspaceRoot, slug)
  mkdirSync(folder, { recursive: true })
  atomicWriteFileSync(join(folder, 'guide.md'), guide.raw)
}

/** False when there is no such source. */
export function markSourceAuthenticated(workspaceRoot: string, slug: string): boolean {
  const config = loadSourceConfig(workspaceRoot, slug)
  if (!config) {
    debug(`[markSourceAuthenticated] Source ${slug} not found`)
    return false
  }
  saveSourceConfig(workspaceRoot, {
    ...config,
    isAuthenticated: true,
    connectionStatus: 'connected',
    connectionError: undefined,
  })
  return true
}

/** Keeps what a sign-in brought where the source's servers look for it. Fails for a source that has gone or moved meanwhile. */
export async function completeSignIn(source: LoadedSource, credential: StoredCredential): Promise<void> {
  const { workspaceRootPath, config } = source
  const present = loadSourceConfig(workspaceRootPath, config.slug)
  // A later source of that name would find the secret.
  if (!present) throw new Error(`Source not found: ${config.slug}`)
  // It would take the place of the new server's own, and the source would pass as signed in.
  if (String(listOrigins({ config: present })) !== String(listOrigins(source))) {
    throw new Error(`${config.slug} leads to another server since this sign-in began. Sign in again`)
  }
  await saveSourceCredential(source, credential)
  markSourceAuthenticated(workspaceRootPath, config.slug)
}

/** With a secret that the user typed. */
export async function signInWithSecret(source: LoadedSource, secret: string): Promise<void> {
  if (typeof secret !== 'string' || !secret) throw new Error('The credential is empty')
  await completeSignIn(source, { value: secret })
}

/** A source's requests find the values of a set by these names, and the form may have asked for others than it states. */
export function keepHeaderNames({ workspaceRootPath, config }: LoadedSource, headerNames: string[]): void {
  const { type } = config
  const server = type === 'local' ? undefined : config[type]
  if (!server || String(server.headerNames) === String(headerNames)) return
  saveSourceConfig(workspaceRootPath, { ...config, [type]: { ...server, headerNames } })
}

/** The user has to sign in again. The reason is shown; a source that can't be written keeps its state. */
export function markSourceNeedsReauth(workspaceRoot: string, slug: string, reason: string): void {
  try {
    const config = loadSourceConfig(workspaceRoot, slug)
    if (!config) return
    saveSourceConfig(workspaceRoot, {
      ...config,
      isAuthenticated: false,
      connectionStatus: 'needs_auth',
      connectionError: reason,
    })
  } catch (error) {
    debug(`[markSourceNeedsReauth] Failed to mark ${slug}:`, error)
  }
}

/** Said of a source in its workspace's folder, which other machines may share. */
export const NOT_SIGNED_IN_HERE = 'Token missing on this machine'

/** A machine that has no secret for the sources has said so in the folder that both share: this one may have them. */
export async function recallSignIns(sources: readonly LoadedSource[]): Promise<void> {
  for (const source of sources) {
    const { workspaceRootPath, config } = source
    if (config.connectionError !== NOT_SIGNED_IN_HERE) continue
    try {
      const credential = await loadSourceCredential(source)
      const holds = credential && (credential.refreshToken || !isTokenExpired(credential))
      if (holds) markSourceAuthenticated(workspaceRootPath, config.slug)
    } catch (error) {
      // Here the folder may be there to read only. A chat goes on without the source.
      debug(`[recallSignIns] Failed to mark ${config.slug}:`, error)
    }
  }
}

/** With its secrets, which a later source of that name must not find. */
export async function deleteSource(workspaceRoot: string, slug: string): Promise<void> {
  // First: while the source is still there, its user can try again.
  await clearSourceCredentials(findWorkspaceSlug(workspaceRoot), slug)
  rmSync(getSourcePath(workspaceRoot, slug), { recursive: true, force: true })
}
