import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { debug } from '@lumet/core/scoped-logger'
import { getHomeConfigDir } from '../config/user-folder'
import { withFileLockSync } from '../utils/file-lock'
import { keepGoodCopy, removeWithCopy } from '../utils/good-copy'
import { atomicWriteFileSync } from '../utils/json-files'
import { isFolder } from '../utils/regular-files'
import { writeOverDamaged } from '../utils/stored-json'
import { accountToCredentialId, credentialIdToAccount } from './credential-ids'
import type { CredentialId, StoredCredential } from './credential-types'
import {
  createSalt,
  decryptStore,
  deriveKey,
  deriveLegacyKey,
  encryptStore,
  readSalt,
  type CredentialStore,
} from './encrypted-file'
import { getMachineIds } from './machine-id'

export type CredentialFilter = Pick<CredentialId, 'workspaceId' | 'name'> & { type?: CredentialId['type'] }

/** A place where credentials can be kept. */
export interface CredentialBackend {
  name: string
  /** The manager writes to the available backend of the highest priority. */
  priority: number
  isAvailable(): Promise<boolean>
  get(id: CredentialId): Promise<StoredCredential | undefined>
  set(id: CredentialId, credential: StoredCredential): Promise<void>
  delete(id: CredentialId): Promise<boolean>
  list(filter?: CredentialFilter): Promise<CredentialId[]>
  /** Raises when stored credentials exist and can't be read. */
  verify(): Promise<void>
  /** Removes everything, whether it can be read or not. */
  clear(): Promise<void>
}

/** Nothing will ever open this file, so that a new one may take its place. */
export class LostFileError extends Error {}

interface OpenFile {
  /** Tells whether another process has written the file since. */
  stamp: string
  salt: Buffer
  key: Buffer
  store: CredentialStore
  /** The file itself is damaged. */
  isCopy?: boolean
}

/** Keeps the credentials in one encrypted file, which only this machine can open. */
export class SecureStorageBackend implements CredentialBackend {
  readonly name = 'secure-storage'
  readonly priority = 100
  private held: OpenFile | undefined
  private lost: { stamp: string; error: LostFileError } | undefined

  async isAvailable(): Promise<boolean> {
    return true
  }

  async get(id: CredentialId): Promise<StoredCredential | undefined> {
    const credential = this.readStore()?.credentials[credentialIdToAccount(id)]
    return credential && { ...credential }
  }

  async set(id: CredentialId, credential: StoredCredential): Promise<void> {
    this.change((file) => {
      const now = Date.now()
      const { credentials, metadata } = file?.store ?? { credentials: {}, metadata: { createdAt: now } }
      this.save(file, {
        version: 1,
        credentials: { ...credentials, [credentialIdToAccount(id)]: { ...credential } },
        metadata: { ...metadata, updatedAt: now },
      })
    })
  }

  async delete(id: CredentialId): Promise<boolean> {
    const account = credentialIdToAccount(id)
    if (!this.readStore()?.credentials[account]) return false
    return this.change((file) => {
      if (!file?.store.credentials[account]) return false
      const { [account]: _deleted, ...credentials } = file.store.credentials
      const metadata = { ...file.store.metadata, updatedAt: Date.now() }
      this.save(file, { ...file.store, credentials, metadata })
      return true
    })
  }

  async list(filter: CredentialFilter = {}): Promise<CredentialId[]> {
    return Object.keys(this.readStore()?.credentials ?? {})
      .map(accountToCredentialId)
      .filter((id) => id !== undefined)
      .filter((id) =>
        (['type', 'workspaceId', 'name'] as const).every((k) => !filter[k] || filter[k] === id[k]),
      )
  }

  async verify(): Promise<void> {
    this.open()
  }

  async clear(): Promise<void> {
    const path = getCredentialFilePath()
    removeWithCopy(path)
    for (const file of listCopies(path)) rmSync(file, { force: true })
    this.clearCache()
  }

  clearCache(): void {
    this.held = undefined
    this.lost = undefined
  }

  /** For whoever only reads. A file that can't be read now is replaced by its copy, or by nothing. */
  private readStore(): CredentialStore | undefined {
    try {
      return this.open()?.store
    } catch (error) {
      debug(`[${this.name}]`, error)
      // Of a lost file, no copy opened either.
      return error instanceof LostFileError ? undefined : this.openCopy('')?.store
    }
  }

  /** Does not replace a file that may open at the next try: then the change fails, and the credentials are safe. */
  private change<T>(work: (file: OpenFile | undefined) => T): T {
    const path = getCredentialFilePath()
    mkdirSync(dirname(path), { recursive: true, mode: 0o700 })
    return withFileLockSync(path, () => {
      let file: OpenFile | undefined
      try {
        file = this.open()
      } catch (error) {
        if (!(error instanceof LostFileError)) throw error
        console.warn(error.message)
      }
      return work(file)
    })
  }

  private open(): OpenFile | undefined {
    const path = getCredentialFilePath()
    const stamp = getStamp(path)
    if (stamp === undefined) this.clearCache()
    if (stamp === undefined || this.held?.stamp === stamp) return this.held
    // A sync may bring this machine's own file after another's.
    const allStamps = listCopies(path).map(getStamp).join()
    if (this.held?.stamp === allStamps) return this.held
    if (this.lost?.stamp === allStamps) throw this.lost.error
    this.clearCache()
    try {
      if (isFolder(path)) throw new LostFileError('A folder stands in the place of the credential file.')
      const content = readFileSync(path)
      this.held = this.decrypt(content, stamp)
      // Earlier versions left no copy. Under another key, the file has just been written anew.
      if (this.held.stamp === stamp) keepGoodCopy(path, content)
    } catch (error) {
      if (!(error instanceof LostFileError)) throw error
      this.held = this.openCopy(allStamps)
      if (this.held) return this.held
      this.lost = { stamp: allStamps, error }
      throw error
    }
    return this.held
  }

  /** Where machines share the home folder, each finds its own newest file among those that others have replaced. */
  private openCopy(stamp: string): OpenFile | undefined {
    const [machineId] = getMachineIds().ids
    const keys = new Map<string, Buffer>()
    let newest: OpenFile | undefined
    for (const copy of listCopies(getCredentialFilePath())) {
      try {
        const content = readFileSync(copy)
        const salt = readSalt(content)
        if (!salt) continue
        const key = keys.get(salt.toString('hex')) ?? deriveKey(machineId, salt)
        keys.set(salt.toString('hex'), key)
        const store = decryptStore(content, key)
        if (!store || (newest && newest.store.metadata.updatedAt >= store.metadata.updatedAt)) continue
        newest = { stamp, salt, key, store, isCopy: true }
      } catch (error) {
        debug(`[${this.name}]`, error)
      }
    }
    return newest
  }

  private decrypt(content: Buffer, stamp: string): OpenFile {
    const salt = readSalt(content)
    if (!salt) throw new LostFileError('The credential file holds unexpected content.')
    const { ids, lookupFailed } = getMachineIds()
    const [currentKey, ...otherKeys] = [
      ...ids.map((id) => () => deriveKey(id, salt)),
      () => deriveLegacyKey(salt),
    ]
    const key = currentKey()
    const store = decryptStore(content, key)
    if (store) return { stamp, salt, key, store }
    for (const deriveOther of otherKeys) {
      const otherKey = deriveOther()
      const store = decryptStore(content, otherKey)
      if (!store) continue
      const file = { stamp, salt, key: otherKey, store }
      return lookupFailed ? file : this.moveToKey(key, file)
    }
    if (lookupFailed)
      throw new Error('Cannot decrypt the credential file: the machine identifier is not available.')
    throw new LostFileError(
      'Cannot decrypt the credential file: it was written on another machine, or is damaged.',
    )
  }

  private moveToKey(key: Buffer, file: OpenFile): OpenFile {
    try {
      const path = getCredentialFilePath()
      return withFileLockSync(path, () =>
        getStamp(path) === file.stamp ? this.save({ ...file, key }, file.store) : file,
      )
    } catch (error) {
      debug(`[${this.name}] The credential file keeps its old key:`, error)
      return file
    }
  }

  private save(
    file: Pick<OpenFile, 'salt' | 'key' | 'isCopy'> | undefined,
    store: CredentialStore,
  ): OpenFile {
    const path = getCredentialFilePath()
    const salt = file?.salt ?? createSalt()
    const key = file?.key ?? deriveKey(getMachineIds().ids[0], salt)
    const content = encryptStore(store, key, salt)
    const write = (): void => atomicWriteFileSync(path, content, { mode: 0o600 })
    if (file?.isCopy && keepOfOtherMachine(path, salt)) write()
    // What can't be opened here may be another machine's.
    else if (file?.isCopy || this.lost) writeOverDamaged(path, write, file?.isCopy)
    else write()
    keepGoodCopy(path, content)
    this.lost = undefined
    return (this.held = { stamp: getStamp(path) ?? '', salt, key, store })
  }
}

/** In the home folder wherever `LUMET_CONFIG_DIR` points: credentials belong to the user. */
export function getCredentialFilePath(): string {
  return join(getHomeConfigDir(), 'credentials.enc')
}

/** Each machine's file has a salt of its own. Under that name, it finds its file again. */
function keepOfOtherMachine(path: string, ownSalt: Buffer): boolean {
  if (isFolder(path)) return false
  const content = readFileSync(path)
  const salt = readSalt(content)
  if (!salt || salt.equals(ownSalt)) return false
  const name = `credentials.${salt.toString('hex').slice(0, 16)}.enc`
  atomicWriteFileSync(join(dirname(path), name), content, { mode: 0o600 })
  return true
}

/** The last good copy, what was set aside, and what a sync of the folder keeps when two machines change the file at once. */
function listCopies(path: string): string[] {
  const folder = dirname(path)
  if (!existsSync(folder)) return []
  return readdirSync(folder, { withFileTypes: true })
    .filter((entry) => entry.isFile() && /^credentials.*\.enc(?!.*\.(lock|tmp))/.test(entry.name))
    .map(({ name }) => join(folder, name))
}

function getStamp(path: string): string | undefined {
  const stats = statSync(path, { throwIfNoEntry: false, bigint: true })
  return stats && `${stats.ino} ${stats.size} ${stats.mtimeNs}`
}
