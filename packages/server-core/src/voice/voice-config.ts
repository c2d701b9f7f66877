/*
 * Finds the address and key that dictation uses. The engine's stored sign-in is tried first, then
 * its model providers, then the environment; the first to give both an address and a key wins.
 * toCredentials trims and normalizes what they find, and the winner must use https unless it
 * points to this machine. Nothing is kept between calls, so a changed sign-in counts from the next
 * call on.
 */
import { isRecord } from '@lumet/core/is-record'
import { getVoiceModel } from '@lumet/shared/config/app-settings'
import { getOrvanConfigDir } from '@lumet/shared/utils/orvan-config-dir'
import { safeJsonParse } from '@lumet/shared/utils/json-files'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { BRAND } from '@lumet/shared/config/branding'
import { isLoopbackHost } from './endpoint-guard'

export interface VoiceConfig {
  model: string
  /** Its path holds a "v1" segment. */
  baseUrl: string
  apiKey: string
}

/** Where keys of the service go that name no address of their own. */
export const DEFAULT_VANTREL_BASE_URL = BRAND.speechUrl

export type VoiceCredentials = Omit<VoiceConfig, 'model'>

export interface VoiceConfigSources {
  /** A file of the engine's folder; undefined when it isn't there. */
  readOrvanJson: (fileName: string) => Promise<unknown>
  env: NodeJS.ProcessEnv
  now: () => number
  getVoiceModel: () => string
}

const NO_CREDENTIALS_ERROR =
  'Dictation needs a speech service. Add a Vantrel provider with its key to the models of the agent engine, or set VANTREL_API_KEY and VANTREL_PROXY_BASE_URL.'

/** A token that ends sooner could end within the dictation's first request. */
const MIN_TOKEN_LIFE_MS = 30_000

/** Dictation has no sign-in of its own: it uses the engine's, as that stands now. */
export async function resolveDesktopVoiceConfig(
  replaced: Partial<VoiceConfigSources> = {},
): Promise<VoiceConfig> {
  // What the caller replaces is spread last and wins over the defaults.
  const sources = {
    readOrvanJson: readOrvanJsonFromDisk,
    env: process.env,
    now: Date.now,
    getVoiceModel,
    ...replaced,
  }
  // A later source is read only if the earlier ones gave nothing. One that throws ends the search:
  // a broken settings file is reported, not skipped in favour of the environment.
  const credentials = (await fromOAuth(sources)) ?? (await fromOrvanSettings(sources)) ?? fromEnv(sources.env)
  if (!credentials) throw new Error(NO_CREDENTIALS_ERROR)
  const { protocol, hostname } = new URL(credentials.baseUrl)
  // Applies to the source already chosen; a refused address doesn't lead to the next one.
  if (protocol !== 'https:' && !isLoopbackHost(hostname)) {
    throw new Error('Voice endpoint must use an https baseUrl.')
  }
  return { model: sources.getVoiceModel(), ...credentials }
}

/** The engine's sign-in. */
async function fromOAuth({ readOrvanJson, now }: VoiceConfigSources): Promise<VoiceCredentials | undefined> {
  const stored = await readOrvanJson('oauth_creds.json')
  if (!isRecord(stored)) return undefined
  const { expiry_date: expiry } = stored
  // With the clock at 1,000,000, an expiry of 1,030,000 is refused and 1,030,001 accepted. A token
  // without a numeric expiry is taken as valid.
  if (typeof expiry === 'number' && expiry <= now() + MIN_TOKEN_LIFE_MS) return undefined
  return toCredentials(stored.resource_url || DEFAULT_VANTREL_BASE_URL, stored.access_token)
}

/** The first speech service with a key among the engine's model providers. */
async function fromOrvanSettings({
  readOrvanJson,
  env,
}: VoiceConfigSources): Promise<VoiceCredentials | undefined> {
  const settings = await readOrvanJson('settings.json')
  if (!isRecord(settings) || !isRecord(settings.modelProviders)) return undefined
  const ownEnv = isRecord(settings.env) ? settings.env : {}
  // Joins the lists of all provider groups into one; a group that is a single object stays as one
  // entry.
  for (const provider of Object.values(settings.modelProviders).flat()) {
    if (!isRecord(provider) || !isVantrelCompatible(trimmed(provider.baseUrl))) continue
    const keyName = trimmed(provider.envKey)
    // Blank variables count as unset. Without a key the provider yields no credentials, and the
    // loop goes on to the next.
    const key = keyName && (trimmed(env[keyName]) || trimmed(ownEnv[keyName]))
    const credentials = toCredentials(provider.baseUrl, key)
    if (credentials) return credentials
  }
  return undefined
}

function fromEnv(env: NodeJS.ProcessEnv): VoiceCredentials | undefined {
  const own = toCredentials(env.VANTREL_PROXY_BASE_URL || DEFAULT_VANTREL_BASE_URL, env.VANTREL_API_KEY)
  if (own) return own
  // A key alone doesn't say where it belongs, and the general error wouldn't name the variable
  // that is missing.
  if (trimmed(env.OPENAI_API_KEY) && !trimmed(env.OPENAI_BASE_URL) && !trimmed(env.VANTREL_API_KEY)) {
    throw new Error('Set OPENAI_BASE_URL alongside OPENAI_API_KEY to use it for voice dictation.')
  }
  return toCredentials(env.OPENAI_BASE_URL, env.OPENAI_API_KEY)
}

/**
 * Gives nothing unless both parts are non-blank strings, which lets callers pass unchecked values.
 * An address that is present but malformed throws.
 */
function toCredentials(baseUrl: unknown, key: unknown): VoiceCredentials | undefined {
  const address = trimmed(baseUrl)
  const apiKey = trimmed(key)
  return address && apiKey ? { baseUrl: normalizeBaseUrl(address), apiKey } : undefined
}

const trimmed = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')

/** The service itself, or one that offers its protocols under the same path. */
function isVantrelCompatible(baseUrl: string): boolean {
  // The added slash lets an address that ends in "/compatible-mode" match as well.
  return /vantrel|\/compatible-mode\//i.test(`${baseUrl}/`)
}

export function normalizeBaseUrl(raw: string): string {
  const address = withoutTrailingSlashes(raw.trim())
  // An address without a scheme gets https, so plain http has to be written out.
  const full = /^https?:\/\//i.test(address) ? address : `https://${address}`
  if (!URL.canParse(full)) throw new Error(`Voice endpoint has an invalid baseUrl: ${address}`)
  const url = new URL(full)
  if (url.username || url.password) {
    throw new Error('Voice base URL must not contain embedded credentials.')
  }
  // Looks for a whole segment: "/a/v1" stays, "/v1beta" becomes "/v1beta/v1", and a bare host gets
  // "/v1".
  if (!url.pathname.split('/').includes('v1')) url.pathname = `${url.pathname.replace(/\/$/, '')}/v1`
  return withoutTrailingSlashes(url.href)
}

export const withoutTrailingSlashes = (text: string): string => text.replace(/\/+$/, '')

async function readOrvanJsonFromDisk(fileName: string): Promise<unknown> {
  let text: string
  try {
    text = await readFile(join(getOrvanConfigDir(), fileName), 'utf8')
  } catch {
    // A file that can't be read, for whatever reason, counts as absent, so the next source gets
    // its turn.
    return undefined
  }
  try {
    return safeJsonParse(text)
  } catch {
    // A damaged file is an error instead, since skipping it would quietly use another key.
    throw new Error(`The agent engine's file ${fileName} is not valid JSON.`)
  }
}
