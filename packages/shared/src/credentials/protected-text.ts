import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { createLogger } from '@lumet/core/scoped-logger'
import { getDerivedKey } from './derived-keys'
import { getMachineIds } from './machine-id'

const PREFIX = 'protected:v1:'
const CIPHER = 'aes-256-gcm'
const SALT_LENGTH = 16
const IV_LENGTH = 12
const TAG_LENGTH = 16

const log = createLogger('credentials')

/** The form in which each secret was last seen. */
const protectedForms = new Map<string, string>()
/** The settings are read every second. */
const toldUnreadable = new Set<string>()
let salt: Buffer | undefined

/** Of a text that `revealText` gave: whether it could not be read here. */
export function isProtected(text: string): boolean {
  return text.startsWith(PREFIX)
}

/** A secret in the form in which a settings file may hold it: only this machine can read it. */
export function protectText(secret: string): string {
  if (secret.startsWith(PREFIX)) return secret
  const known = protectedForms.get(secret)
  if (known) return known
  salt ??= randomBytes(SALT_LENGTH)
  const iv = randomBytes(IV_LENGTH)
  const cipher = createCipheriv(CIPHER, getDerivedKey(getMachineIds().ids[0], salt), iv)
  const content = Buffer.concat([cipher.update(secret, 'utf8'), cipher.final()])
  const text = PREFIX + Buffer.concat([salt, iv, cipher.getAuthTag(), content]).toString('base64')
  protectedForms.set(secret, text)
  return text
}

/**
 * The secret behind a stored text. A text that was never protected is the secret itself. One that can't be read here
 * stays as it is, so that writing it back loses nothing.
 */
export function revealText(text: string): string {
  if (!text.startsWith(PREFIX)) return text
  for (const [secret, known] of protectedForms) if (known === text) return secret
  const bytes = Buffer.from(text.slice(PREFIX.length), 'base64')
  for (const id of getMachineIds().ids) {
    const secret = open(bytes, id)
    if (secret === undefined) continue
    protectedForms.set(secret, text)
    return secret
  }
  if (!toldUnreadable.has(text)) log.warn('A stored secret cannot be read on this machine')
  toldUnreadable.add(text)
  return text
}

function open(bytes: Buffer, machineId: string): string | undefined {
  const textSalt = bytes.subarray(0, SALT_LENGTH)
  const iv = bytes.subarray(SALT_LENGTH, SALT_LENGTH + IV_LENGTH)
  const tag = bytes.subarray(SALT_LENGTH + IV_LENGTH, SALT_LENGTH + IV_LENGTH + TAG_LENGTH)
  try {
    const decipher = createDecipheriv(CIPHER, getDerivedKey(machineId, textSalt), iv, {
      authTagLength: TAG_LENGTH,
    })
    decipher.setAuthTag(tag)
    const content = bytes.subarray(SALT_LENGTH + IV_LENGTH + TAG_LENGTH)
    const secret = Buffer.concat([decipher.update(content), decipher.final()]).toString('utf8')
    salt ??= Buffer.from(textSalt)
    return secret
  } catch {
    return undefined
  }
}
