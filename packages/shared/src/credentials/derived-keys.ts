import { pbkdf2Sync } from 'node:crypto'

const keys = new Map<string, Buffer>()

/** Deriving a key is slow on purpose, so each is kept. */
export function getDerivedKey(password: string | Buffer, salt: Buffer): Buffer {
  const name = `${salt.toString('hex')}:${Buffer.from(password as string).toString('hex')}`
  let key = keys.get(name)
  if (!key) keys.set(name, (key = pbkdf2Sync(password, salt, 100_000, 32, 'sha256')))
  return key
}
