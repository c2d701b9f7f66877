import { createCipheriv, createDecipheriv, createHash, randomBytes } from 'node:crypto'
import { homedir, hostname } from 'node:os'
import type { StoredCredential } from './credential-types'
import { getDerivedKey } from './derived-keys'
import { getLoginName } from './machine-id'

/** The decrypted content of the credential file. */
export interface CredentialStore {
  version: 1
  /** By account text, in the order in which they were added. */
  credentials: Record<string, StoredCredential>
  metadata: { createdAt: number; updatedAt: number }
}

/*
 * magic 8 | flags 4 | salt 32 | reserved 20 | IV 12 | tag 16 | ciphertext
 */
const MAGIC = Buffer.from('LUMET01\0')
const SALT_START = 12
const SALT_LENGTH = 32
const HEADER_LENGTH = 64
const IV_LENGTH = 12
const TAG_LENGTH = 16
const PREFIX_LENGTH = HEADER_LENGTH + IV_LENGTH + TAG_LENGTH

/** They only keep the keys of this file apart from others made of the same texts. */
const KEY_LABEL = 'lumet-keyfile1'
const LEGACY_KEY_LABEL = 'lumet-keyfile0'

export function createSalt(): Buffer {
  return randomBytes(SALT_LENGTH)
}

export function deriveKey(machineId: string, salt: Buffer): Buffer {
  return deriveFrom(machineId + KEY_LABEL, salt)
}

/** Opens files of earlier versions, which did not know the machine's identifier. */
export function deriveLegacyKey(salt: Buffer): Buffer {
  return deriveFrom(hostname() + getLoginName() + homedir() + LEGACY_KEY_LABEL, salt)
}

function deriveFrom(text: string, salt: Buffer): Buffer {
  return getDerivedKey(createHash('sha256').update(text, 'utf8').digest(), salt)
}

/** Nothing when this is no credential file at all. */
export function readSalt(file: Buffer): Buffer | undefined {
  if (file.length < PREFIX_LENGTH || !file.subarray(0, MAGIC.length).equals(MAGIC)) return undefined
  return Buffer.from(file.subarray(SALT_START, SALT_START + SALT_LENGTH))
}

/** Nothing when the key does not open the file, or when what it holds is no store. */
export function decryptStore(file: Buffer, key: Buffer): CredentialStore | undefined {
  const iv = file.subarray(HEADER_LENGTH, HEADER_LENGTH + IV_LENGTH)
  const tag = file.subarray(HEADER_LENGTH + IV_LENGTH, PREFIX_LENGTH)
  try {
    const decipher = createDecipheriv('aes-256-gcm', key, iv, { authTagLength: TAG_LENGTH }).setAuthTag(tag)
    const text = Buffer.concat([decipher.update(file.subarray(PREFIX_LENGTH)), decipher.final()]).toString(
      'utf8',
    )
    const store = JSON.parse(text) as CredentialStore | null
    return typeof store?.credentials === 'object' && store.credentials ? store : undefined
  } catch {
    return undefined
  }
}

export function encryptStore(store: CredentialStore, key: Buffer, salt: Buffer): Buffer {
  const header = Buffer.alloc(HEADER_LENGTH)
  MAGIC.copy(header)
  salt.copy(header, SALT_START)
  const iv = randomBytes(IV_LENGTH)
  const cipher = createCipheriv('aes-256-gcm', key, iv, { authTagLength: TAG_LENGTH })
  const ciphertext = Buffer.concat([cipher.update(JSON.stringify(store), 'utf8'), cipher.final()])
  return Buffer.concat([header, iv, cipher.getAuthTag(), ciphertext])
}
