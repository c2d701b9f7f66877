import { mkdirSync, readFileSync, rmSync } from 'node:fs'
import { dirname } from 'node:path'
import { debug } from '@lumet/core/scoped-logger'
import { withFileLockSync } from '../utils/file-lock'
import { hasGoodCopy, keepGoodCopy, removeWithCopy } from '../utils/good-copy'
import { atomicWriteFileSync } from '../utils/json-files'
import { writeOverDamaged } from '../utils/stored-json'
import {
  getCredentialFilePath,
  getStamp,
  keepOfOtherMachine,
  listFiles,
  LostFileError,
  openNewestCopy,
  openWhatCounts,
  type OpenFile,
} from './credential-files'
import { accountToCredentialId, credentialIdToAccount } from './credential-ids'
import type { CredentialId, StoredCredential } from './credential-types'
import { createSalt, deriveKey, encryptStore, type CredentialStore } from './encrypted-file'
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

/** What was last read, as long as nobody has written it since. */
interface HeldFile extends OpenFile {
  stamp: string
}

/** Keeps the credentials in one encrypted file, which only this machine can open. `credential-files` says which. */
export class SecureStorageBackend implements CredentialBackend {
  readonly name = 'secure-storage'
  readonly priority = 100
  private held: HeldFile | undefined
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
      this.save(file, { ...file?.store.credentials, [credentialIdToAccount(id)]: { ...credential } })
    })
  }

  async delete(id: CredentialId): Promise<boolean> {
    const account = credentialIdToAccount(id)
    if (!this.openUnlessLost()?.store.credentials[account]) return false
    return this.change((file) => {
      if (!file?.store.credentials[account]) return false
      const { [account]: _deleted, ...credentials } = file.store.credentials
      this.save(file, credentials)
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
    const remove = (): void => {
      removeWithCopy(getCredentialFilePath())
      for (const file of listFiles()) rmSync(file, { force: true })
    }
    try {
      // Another process that is just changing the file would write everything back.
      this.lock(remove)
    } catch {
      // A full disk takes no lock.
      remove()
    }
    this.clearCache()
  }

  clearCache(): void {
    this.held = undefined
    this.lost = undefined
  }

  /** For whoever only reads. A file that can't be read now is replaced by its copy, or by nothing. */
  private readStore(): CredentialStore | undefined {
    try {
      return this.openUnlessLost()?.store
    } catch (error) {
      debug(`[${this.name}]`, error)
      return openNewestCopy()?.store
    }
  }

  private change<T>(work: (file: OpenFile | undefined) => T): T {
    return this.lock(() => work(this.openUnlessLost()))
  }

  private lock<T>(work: () => T): T {
    const path = getCredentialFilePath()
    mkdirSync(dirname(path), { recursive: true, mode: 0o700 })
    return withFileLockSync(path, work)
  }

  /** Raises for a file that may open at the next try: a change then fails, and the credentials are safe. */
  private openUnlessLost(): OpenFile | undefined {
    try {
      return this.open()
    } catch (error) {
      if (!(error instanceof LostFileError)) throw error
      debug(`[${this.name}]`, error)
      return undefined
    }
  }

  private open(): OpenFile | undefined {
    const path = getCredentialFilePath()
    const stamp = getStamp(path)
    if (stamp === undefined) this.clearCache()
    if (stamp === undefined || this.held?.stamp === stamp) return this.held
    // Where the file itself doesn't open, a sync may bring this machine's own later, under any name.
    const allStamps = [stamp, ...listFiles().map(getStamp)].join()
    if (this.held?.stamp === allStamps) return this.held
    if (this.lost?.stamp === allStamps) throw this.lost.error
    this.clearCache()
    try {
      const file = openWhatCounts()
      this.held = { ...file, stamp: file.isCopy ? allStamps : stamp }
    } catch (error) {
      if (error instanceof LostFileError) this.lost = { stamp: allStamps, error }
      throw error
    }
    if (!this.held.isCopy) this.renew(this.held)
    return this.held
  }

  /** Earlier versions had other keys, and left no copy. */
  private renew(file: HeldFile): void {
    const path = getCredentialFilePath()
    try {
      if (!file.isUnderOldKey && hasGoodCopy(path)) return
      withFileLockSync(path, () => {
        if (getStamp(path) !== file.stamp) return
        if (file.isUnderOldKey) this.write(file, file.store)
        else keepGoodCopy(path, readFileSync(path))
      })
    } catch (error) {
      debug(`[${this.name}] The credential file stays as it is:`, error)
    }
  }

  private save(file: OpenFile | undefined, credentials: CredentialStore['credentials']): void {
    const now = Date.now()
    const { createdAt, updatedAt } = file?.store.metadata ?? { createdAt: now, updatedAt: 0 }
    // Of the copies the newest counts, also after the clock was put back.
    const metadata = { createdAt, updatedAt: Math.max(now, updatedAt + 1) }
    this.write(file, { version: 1, credentials, metadata })
  }

  private write(file: OpenFile | undefined, store: CredentialStore): void {
    const path = getCredentialFilePath()
    const salt = file?.salt ?? createSalt()
    const key = file?.key ?? deriveKey(getMachineIds().ids[0], salt)
    const content = encryptStore(store, key, salt)
    const replace = (): void => atomicWriteFileSync(path, content, { mode: 0o600 })
    const isOwn = !file?.isCopy && !this.lost
    if (isOwn || keepOfOtherMachine(salt)) replace()
    else writeOverDamaged(path, replace, file?.isCopy)
    keepGoodCopy(path, content)
    this.lost = undefined
    this.held = { stamp: getStamp(path) ?? '', salt, key, store }
  }
}
