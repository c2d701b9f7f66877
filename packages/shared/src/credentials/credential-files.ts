import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { debug } from '@lumet/core/scoped-logger'
import { getHomeConfigDir } from '../config/user-folder'
import { getGoodCopyPath, hasGoodCopy } from '../utils/good-copy'
import { atomicWriteFileSync } from '../utils/json-files'
import { isFolder } from '../utils/regular-files'
import {
  createSalt,
  decryptStore,
  deriveKey,
  deriveLegacyKey,
  readSalt,
  type CredentialStore,
} from './encrypted-file'
import { getMachineIds, type MachineIds } from './machine-id'

/*
 * Which file counts:
 *
 * 1. `credentials.enc`, if it is this machine's own. If it is missing, nothing is stored, whatever copies there are.
 * 2. Otherwise the newest copy that is this machine's own. The file itself is damaged, or another machine's that shares
 *    the home folder. Copies are its last good content (`.last-good`), what was set aside (`.damaged`), what one machine
 *    kept of another (`credentials.<salt>.enc`), and what a sync keeps when two machines change the file at once.
 * 3. Otherwise the newest under an identifier that this machine may have had. It may as well be that of a container
 *    that shares the home folder, so the next change begins a file of this machine's own with what it holds.
 * 4. Otherwise none, and the next change begins a new one.
 */

/** Nothing will ever open this file, so that a new one may take its place. */
export class LostFileError extends Error {}

export interface OpenFile {
  salt: Buffer
  /** To write it again with. */
  key: Buffer
  store: CredentialStore
  isUnderOldKey?: boolean
  /** `credentials.enc` itself is not this machine's own, or damaged. */
  isCopy?: boolean
}

/** In the home folder wherever `LUMET_CONFIG_DIR` points: credentials belong to the user. */
export function getCredentialFilePath(): string {
  return join(getHomeConfigDir(), 'credentials.enc')
}

/** Raises a `LostFileError` when none counts, and another error while one may open at the next try. */
export function openWhatCounts(): OpenFile {
  const path = getCredentialFilePath()
  const machine = getMachineIds()
  const content = isFolder(path) ? Buffer.alloc(0) : readFileSync(path)
  const salt = readSalt(content)
  const own = salt && openOwn(content, salt, machine)
  if (own) return own
  // It may be this machine's all the same, and its copies older.
  if (salt && machine.lookupFailed) throw new UnknownMachineError()
  const copy = openNewestCopy(machine) ?? beginWithFormer(machine)
  if (copy) return copy
  if (machine.lookupFailed && listFiles().some((file) => readSalt(readIfPossible(file))))
    throw new UnknownMachineError()
  throw new LostFileError(
    salt
      ? 'Cannot decrypt the credential file: it was written on another machine, or is damaged.'
      : 'The credential file holds unexpected content.',
  )
}

function openOwn(content: Buffer, salt: Buffer, { ids, lookupFailed }: MachineIds): OpenFile | undefined {
  const key = deriveKey(ids[0], salt)
  const store = decryptStore(content, key)
  if (store) return { salt, key, store }
  const legacyKey = deriveLegacyKey(salt)
  const legacyStore = decryptStore(content, legacyKey)
  if (!legacyStore) return undefined
  return { salt, key: lookupFailed ? legacyKey : key, store: legacyStore, isUnderOldKey: !lookupFailed }
}

function beginWithFormer({ ids: [current, ...former] }: MachineIds): OpenFile | undefined {
  for (const id of former) {
    const file = openNewest(id)
    if (!file) continue
    const salt = createSalt()
    return { salt, key: deriveKey(current, salt), store: file.store, isCopy: true }
  }
  return undefined
}

export function openNewestCopy({ ids }: MachineIds = getMachineIds()): OpenFile | undefined {
  const file = openNewest(ids[0])
  return file && { ...file, isCopy: true }
}

/** Passes over what can't be read. */
function openNewest(id: string): OpenFile | undefined {
  let newest: OpenFile | undefined
  for (const path of listFiles()) {
    const content = readIfPossible(path)
    const salt = readSalt(content)
    if (!salt) continue
    const key = deriveKey(id, salt)
    const store = decryptStore(content, key)
    if (!store || (newest && newest.store.metadata.updatedAt >= store.metadata.updatedAt)) continue
    newest = { salt, key, store }
  }
  return newest
}

class UnknownMachineError extends Error {
  constructor() {
    super('Cannot decrypt the credential file: the machine identifier is not available.')
  }
}

function readIfPossible(path: string): Buffer {
  try {
    return readFileSync(path)
  } catch (error) {
    debug('[credentials]', error)
    return Buffer.alloc(0)
  }
}

/**
 * Before this machine's file takes the place of another's, and of its last good copy. Each has a salt of its own, and
 * under that name it finds its file again. False when this doesn't keep what stands in `credentials.enc`.
 */
export function keepOfOtherMachine(ownSalt: Buffer): boolean {
  const path = getCredentialFilePath()
  // The file itself may be damaged, and only the other machine could tell.
  const content = readIfPossible(getGoodCopyPath(path))
  const salt = readSalt(content)
  if (!salt || salt.equals(ownSalt)) return false
  const name = `credentials.${salt.toString('hex').slice(0, 16)}.enc`
  atomicWriteFileSync(join(dirname(path), name), content, { mode: 0o600 })
  return hasGoodCopy(path)
}

/** `credentials.enc` and its copies. */
export function listFiles(): string[] {
  const folder = dirname(getCredentialFilePath())
  if (!existsSync(folder)) return []
  return readdirSync(folder, { withFileTypes: true })
    .filter((entry) => entry.isFile() && /^credentials.*\.enc(?!.*\.(lock|tmp))/.test(entry.name))
    .map(({ name }) => join(folder, name))
}

/** Tells whether another process has written the file since. */
export function getStamp(path: string): string | undefined {
  const stats = statSync(path, { throwIfNoEntry: false, bigint: true })
  return stats && `${stats.ino} ${stats.size} ${stats.mtimeNs}`
}
