import { createCipheriv, createDecipheriv, createHash, randomBytes, randomUUID } from 'node:crypto'
import { mkdirSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { getHomeConfigDir } from '@lumet/shared/config/user-folder'
import { getCredentialManager } from '@lumet/shared/credentials/credential-manager'
import { atomicWriteFileSync, moveAsideSync } from '@lumet/shared/utils/json-files'
import { isFolder } from '@lumet/shared/utils/regular-files'
import type { TavrelDataSourceConfig } from '@lumet/shared/warehouse/data-source-types'
import { getDataSourceWithPassword, loadDataSources } from './data-source-store'
import { getWarehouseStableMachineId } from './warehouse-machine-id'

interface ServerConnection {
  data_source_id: string
  name: string
  host: string
  port: number
  user: string
  password?: string
  database: string
  region_id?: string
  model_folder?: string
}

interface TavrelMcpConfig {
  access_key_id?: string
  access_key_secret?: string
  data_sources: ServerConnection[]
  /** Seconds. */
  query_timeout: number
  /** Rows. */
  default_limit: number
}

const TEST_PREFIX = 'tavrel_config_test-'
const LONGEST_TEST_MS = 120_000

// The warehouse server derives the same key.
const KEY_SALT = 'lumet-warehouse-key'

function deriveConfigKey(): Buffer {
  return createHash('sha256')
    .update(getWarehouseStableMachineId() + KEY_SALT)
    .digest()
}

/** The nonce, the encrypted text and its tag, one after the other. */
function encryptConfig(config: TavrelMcpConfig): Buffer {
  const nonce = randomBytes(12)
  const cipher = createCipheriv('aes-256-gcm', deriveConfigKey(), nonce)
  const text = Buffer.from(JSON.stringify(config))
  return Buffer.concat([nonce, cipher.update(text), cipher.final(), cipher.getAuthTag()])
}

function holdsConfig(path: string, config: TavrelMcpConfig): boolean {
  try {
    const sealed = readFileSync(path)
    const decipher = createDecipheriv('aes-256-gcm', deriveConfigKey(), sealed.subarray(0, 12))
    decipher.setAuthTag(sealed.subarray(-16))
    const text = Buffer.concat([decipher.update(sealed.subarray(12, -16)), decipher.final()])
    return text.toString() === JSON.stringify(config)
  } catch {
    return false
  }
}

function write(path: string, config: TavrelMcpConfig): string {
  mkdirSync(dirname(path), { recursive: true, mode: 0o700 })
  // As containers make one for a file that they missed.
  if (isFolder(path)) moveAsideSync(path)
  // A slow disk would hold up everybody at each question, and a full one keep them from reading their data.
  if (!holdsConfig(path, config)) atomicWriteFileSync(path, encryptConfig(config), { mode: 0o600 })
  return path
}

async function buildConfig(connections: ServerConnection[]): Promise<TavrelMcpConfig> {
  const cloud = await getCredentialManager().getCloudCredentials()
  return {
    access_key_id: cloud?.accessKeyId,
    access_key_secret: cloud?.accessKeySecret,
    data_sources: connections,
    query_timeout: 180,
    default_limit: 10000,
  }
}

function toConnection(id: string, input: TavrelDataSourceConfig): ServerConnection {
  const { name, host, port, user, password, database, regionId } = input
  return {
    data_source_id: id,
    name,
    host,
    port,
    user,
    password,
    database,
    // Only what the user gave: a database elsewhere is in no region of the cloud.
    region_id: regionId || undefined,
  }
}

/** Every data source with its password, for the warehouse server alone; gives the file's path. */
export async function writeEncryptedConfig(): Promise<string> {
  const sources = await Promise.all(loadDataSources().map(({ id }) => getDataSourceWithPassword(id)))
  const config = await buildConfig(
    sources.flatMap((source) =>
      source ? [{ ...toConnection(source.id, source), model_folder: source.modelFolder }] : [],
    ),
  )
  const path = write(join(getHomeConfigDir(), 'tavrel_config.json.enc'), config)
  removeLeftTestConfigs()
  return path
}

/** A test that was killed leaves a file with a password behind. */
function removeLeftTestConfigs(): void {
  const folder = getHomeConfigDir()
  for (const name of readdirSync(folder)) {
    if (!name.startsWith(TEST_PREFIX)) continue
    const path = join(folder, name)
    const age = Date.now() - (statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? Date.now())
    if (age > LONGEST_TEST_MS) rmSync(path, { force: true })
  }
}

async function writeTestConfig(input: TavrelDataSourceConfig): Promise<string> {
  const config = await buildConfig([toConnection('test', { ...input, name: 'test' })])
  return write(join(getHomeConfigDir(), `${TEST_PREFIX}${randomUUID().slice(0, 8)}.json.enc`), config)
}

/** Lets a connection test run with a configuration of its own, which is gone afterwards. */
export async function withTestConfig<T>(
  input: TavrelDataSourceConfig,
  run: (path: string) => Promise<T>,
): Promise<T> {
  const path = await writeTestConfig(input)
  try {
    return await run(path)
  } finally {
    rmSync(path, { force: true })
  }
}
