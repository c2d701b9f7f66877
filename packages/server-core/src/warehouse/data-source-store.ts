import { isRecord } from '@lumet/core/is-record'
import { loadStoredConfig, updateStoredConfig } from '@lumet/shared/config/global-config'
import { getHomeConfigDir } from '@lumet/shared/config/user-folder'
import { getCredentialManager } from '@lumet/shared/credentials/credential-manager'
import type { CredentialId } from '@lumet/shared/credentials/credential-types'
import { withFileLockSync } from '@lumet/shared/utils/file-lock'
import { isAbsent } from '@lumet/shared/utils/regular-files'
import { loadStoredJson, peekStoredJson, replaceStoredJson } from '@lumet/shared/utils/stored-json'
import type {
  TavrelDataSourceConfig,
  TavrelDataSourceRecord,
} from '@lumet/shared/warehouse/data-source-types'
import { createHash, randomUUID } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { chooseModelFolder, moveModels, withModelFolders } from './model-folders'

export interface DataSourceWithSecrets extends TavrelDataSourceRecord {
  password: string
  accessKeySecret?: string
}

/** No workspace has this name: data sources belong to the user. */
const CREDENTIAL_SPACE = '_tavrel_data_sources'

function filePath(): string {
  return join(getHomeConfigDir(), 'data-sources.json')
}

function passwordId(id: string): CredentialId {
  return { type: 'source_apikey', workspaceId: CREDENTIAL_SPACE, sourceId: id }
}

function keySecretId(id: string): CredentialId {
  return { type: 'source_apikey', workspaceId: CREDENTIAL_SPACE, sourceId: `${id}-access-key` }
}

function ensureDataSourcesFile(): void {
  if (!isAbsent(filePath())) return
  mkdirSync(dirname(filePath()), { recursive: true, mode: 0o700 })
  saveDataSources([])
}

export function loadDataSources(): TavrelDataSourceRecord[] {
  ensureDataSourcesFile()
  return toRecords(peekStoredJson<unknown[]>(filePath(), Array.isArray, { keepsCopy: true }))
}

function toRecords(stored: unknown[] = []): TavrelDataSourceRecord[] {
  const records = stored.filter(isRecord).map(({ password, accessKeySecret, ...record }) => {
    void [password, accessKeySecret]
    return record as unknown as TavrelDataSourceRecord
  })
  return withModelFolders(records)
}

function saveDataSources(records: TavrelDataSourceRecord[]): void {
  replaceStoredJson(filePath(), records, Array.isArray, { keepsCopy: true })
}

function changeDataSources<T>(change: (records: TavrelDataSourceRecord[]) => T): T {
  return withFileLockSync(filePath(), () => {
    const records = toRecords(loadStoredJson<unknown[]>(filePath(), Array.isArray, { keepsCopy: true }))
    const result = change(records)
    saveDataSources(records)
    return result
  })
}

async function storeSecrets(id: string, input: Partial<TavrelDataSourceConfig>): Promise<void> {
  if (input.password) await getCredentialManager().set(passwordId(id), { value: input.password })
  if (input.accessKeySecret)
    await getCredentialManager().set(keySecretId(id), { value: input.accessKeySecret })
}

/** What a form gives but the secrets. */
type Field = Exclude<keyof TavrelDataSourceConfig, 'password' | 'accessKeySecret'>

const FIELDS = Object.keys({
  name: true,
  host: true,
  port: true,
  user: true,
  database: true,
  enableWrite: true,
  accessKeyId: true,
  regionId: true,
} satisfies Record<Field, true>) as Field[]

/** With another user, a database may show other rows. */
const PLACE = ['host', 'port', 'user', 'database'] satisfies Field[]

function pickFields<Input extends Partial<TavrelDataSourceConfig>>(
  input: Input,
): Pick<Input, Field & keyof Input> {
  const given = FIELDS.filter((key) => input[key] !== undefined).map((key) => [key, input[key]])
  return Object.fromEntries(given) as Pick<Input, Field & keyof Input>
}

/** Nothing of a deleted data source can be read from it. */
function hashIdentity(source: Pick<TavrelDataSourceConfig, 'name' | (typeof PLACE)[number]>): string {
  const identity = [source.name, ...PLACE.map((key) => source[key])]
  return createHash('sha256').update(JSON.stringify(identity)).digest('hex')
}

/** The knowledge bases that are bound to it, and the chats that asked it, know a data source by its id. */
function chooseId(input: TavrelDataSourceConfig): string {
  const formerId = loadStoredConfig()?.removedDataSources?.[hashIdentity(input)]
  const isFree = formerId && !loadDataSources().some(({ id }) => id === formerId)
  return isFree ? formerId : randomUUID()
}

/** One that is stored already is not added again: whoever got no answer over a cut line saves it once more. */
export async function createDataSource(input: TavrelDataSourceConfig): Promise<TavrelDataSourceRecord> {
  const fields = pickFields({ ...input, enableWrite: input.enableWrite ?? false })
  const known = loadDataSources().find((one) => FIELDS.every((key) => one[key] === fields[key]))
  if (known) {
    await storeSecrets(known.id, input)
    return known
  }
  const now = Date.now()
  const record = { id: chooseId(input), ...fields, createdAt: now, updatedAt: now }
  // First, so that a record never stands without its password.
  await storeSecrets(record.id, input)
  return changeDataSources((records) => {
    const added = { ...record, modelFolder: chooseModelFolder(record, records) }
    records.push(added)
    return added
  })
}

/**
 * A stored password goes to no other host than it was given for: who may change a data source need not know it. A port or
 * database of the same host is still its owner's.
 */
function requirePassword(
  { host, password: stored }: DataSourceWithSecrets,
  changes: Partial<TavrelDataSourceConfig>,
): void {
  if (stored && !changes.password && changes.host !== undefined && changes.host !== host)
    throw new Error(
      'The host was changed. Enter the password again: the stored one is for the former host only.',
    )
}

export async function updateDataSource(
  id: string,
  changes: Partial<TavrelDataSourceConfig>,
): Promise<TavrelDataSourceRecord | null> {
  const known = await getDataSourceWithPassword(id)
  if (!known) return null
  requirePassword(known, changes)
  await storeSecrets(id, changes)
  const given = pickFields(changes)
  return changeDataSources((records) => {
    const record = records.find((one) => one.id === id)
    if (!record) return null
    const former = { ...record }
    Object.assign(record, given, { updatedAt: Date.now() })
    if (PLACE.some((key) => record[key] !== former[key])) {
      const { name, host, port, user, database, formerPlaces = [] } = former
      const until = record.updatedAt
      record.movedAt = until
      record.formerPlaces = [...formerPlaces, { name, host, port, user, database, until }]
    }
    if (record.host !== former.host || record.port !== former.port) {
      const others = records.filter((one) => one !== record)
      record.modelFolder = chooseModelFolder(record, others)
      moveModels(former, record.modelFolder, others)
    }
    return record
  })
}

export async function deleteDataSource(id: string): Promise<void> {
  const known = loadDataSources().find((one) => one.id === id)
  if (known) {
    updateStoredConfig((config) => {
      config.removedDataSources = { ...config.removedDataSources, [hashIdentity(known)]: id }
    })
  }
  // First: no password may outlive its data source, which can be deleted again when that fails.
  await getCredentialManager().delete(passwordId(id))
  await getCredentialManager().delete(keySecretId(id))
  changeDataSources((records) => {
    records.splice(0, records.length, ...records.filter((record) => record.id !== id))
  })
}

/** For this process only; no page ever receives it. */
export async function getDataSourceWithPassword(id: string): Promise<DataSourceWithSecrets | null> {
  const record = loadDataSources().find((one) => one.id === id)
  if (!record) return null
  const [password, keySecret] = await Promise.all(
    [passwordId(id), keySecretId(id)].map((secret) => getCredentialManager().get(secret)),
  )
  return {
    ...record,
    password: password?.value ?? '',
    ...(keySecret?.value && { accessKeySecret: keySecret.value }),
  }
}
