/*
 * Runs the backend against real files in a fresh home folder for each test and reads the bytes on
 * disk to see what was written. The machine's identity is a variable that a test changes midway,
 * so one process can play several machines, containers or a failed look-up. A new backend instance
 * stands for a new process, because what was last read is held per instance. Damage, foreign files
 * and late syncs are made by writing, renaming or removing files behind the backend's back.
 */
import {
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { getGoodCopyPath } from '../utils/good-copy'
import { getCredentialFilePath } from './credential-files'
import type { CredentialId } from './credential-types'
import { decryptStore, deriveKey, deriveLegacyKey, encryptStore, readSalt } from './encrypted-file'
import type { MachineIds } from './machine-id'
import { SecureStorageBackend } from './secure-storage-backend'

/**
 * The first id is the one new files are encrypted under. `MACHINE` also lists the container's only
 * id, so it can open a container's file, but not the other way round.
 */
const MACHINE: MachineIds = { ids: ['machine', 'user:home'], lookupFailed: false }
const CONTAINER: MachineIds = { ids: ['user:home'], lookupFailed: false }
/**
 * Has the same ids as `CONTAINER`; only the flag tells a missing identifier from one that could
 * not be read just now.
 */
const LOOKUP_FAILED: MachineIds = { ids: ['user:home'], lookupFailed: true }

let machine: MachineIds
// Vitest moves this call above the imports. That works because `machine` is read when
// `getMachineIds` runs, not when the mock is made, so existing backends notice a change too.
vi.mock('./machine-id', () => ({ getMachineIds: () => machine, getLoginName: () => 'user' }))

/**
 * Read once, before `beforeEach` points HOME elsewhere; otherwise each test's folder would lie
 * inside that of the test before.
 */
const testHome = homedir()
const key: CredentialId = { type: 'llm_api_key', connectionSlug: 'c' }
const cloud: CredentialId = { type: 'tavrel_cloud', name: 'any' }
let backend: SecureStorageBackend
beforeEach(() => {
  vi.restoreAllMocks()
  process.env.HOME = process.env.USERPROFILE = mkdtempSync(join(testHome, 'user-'))
  machine = MACHINE
  backend = new SecureStorageBackend()
})

const readFile = () => readFileSync(getCredentialFilePath())

test('keeps credentials in an encrypted file of its owner alone', async () => {
  // With nothing stored, `delete` returns before it takes the lock, and it is the lock that
  // creates the folder.
  expect(await backend.delete(key)).toBe(false)
  expect(existsSync(dirname(getCredentialFilePath()))).toBe(false)
  await backend.set(key, { value: 's3cret' })
  const first = readFile()
  await backend.set(cloud, { value: 'other' })
  const second = readFile()
  // The second write takes over the salt and key of the first, so these 64 bytes stay. The 12
  // after them have to differ with each encryption, also under the same key.
  expect(second.subarray(0, 64)).toEqual(first.subarray(0, 64))
  expect(second.subarray(64, 76)).not.toEqual(first.subarray(64, 76))
  expect(second.toString('latin1')).not.toContain('s3cret')
  if (process.platform !== 'win32') expect(statSync(getCredentialFilePath()).mode & 0o777).toBe(0o600)

  const reader = new SecureStorageBackend()
  expect(await reader.get(key)).toEqual({ value: 's3cret' })
  expect(await reader.list()).toEqual([key, { type: 'tavrel_cloud' }])
  expect(await reader.list({ type: 'tavrel_cloud' })).toEqual([{ type: 'tavrel_cloud' }])
  expect(await reader.delete(key)).toBe(true)
  // `backend` still holds the store from before the deletion; the changed stamp makes it read
  // again.
  expect(await backend.get(key)).toBeUndefined()
})

test('two processes do not undo each other', async () => {
  const other = new SecureStorageBackend()
  await backend.set(key, { value: '1' })
  await other.set(cloud, { value: '2' })
  // What `backend` holds has no `cloud` yet. It has to reopen the file under the lock before it
  // merges, or this write would drop the other's credential.
  await backend.set(key, { value: '3' })
  expect(await other.get(key)).toEqual({ value: '3' })
  expect(await other.get(cloud)).toEqual({ value: '2' })
})

test('a file of an earlier version opens, and is written again under the current key', async () => {
  await backend.set(key, { value: '1' })
  const salt = readSalt(readFile())!
  const store = decryptStore(readFile(), deriveKey('machine', salt))!
  writeFileSync(getCredentialFilePath(), encryptStore(store, deriveLegacyKey(salt), salt))
  // A mere `get` rewrites the file. The store goes back as it was, timestamps included, so the
  // next line can compare all of it.
  expect(await backend.get(key)).toEqual({ value: '1' })
  expect(decryptStore(readFile(), deriveKey('machine', salt))).toEqual(store)
})

test('a file of the time before the machine had an identifier opens, and stays that of a container without one', async () => {
  machine = CONTAINER
  await backend.set(key, { value: '1' })
  machine = MACHINE
  const there = new SecureStorageBackend()
  await there.set(cloud, { value: '2' })
  expect(await there.get(key)).toEqual({ value: '1' })
  expect(await there.delete(key)).toBe(true)
  machine = CONTAINER
  // The deletion only touched the machine's own file. The container still finds the one it wrote
  // itself.
  expect(await backend.list()).toEqual([key])
})

test('one failed look-up of the machine identifier does not cost the file', async () => {
  await backend.set(key, { value: '1' })
  const before = readFile()
  machine = LOOKUP_FAILED
  const later = new SecureStorageBackend()
  // Reading gives nothing instead of raising, but changes must be refused: a new file under the
  // lesser id would take the place of one that opens again later.
  expect(await later.get(key)).toBeUndefined()
  await expect(later.verify()).rejects.toThrow('decrypt')
  await expect(later.set(key, { value: '2' })).rejects.toThrow('machine identifier')
  await expect(later.delete(key)).rejects.toThrow('machine identifier')
  expect(readFile()).toEqual(before)
  writeFileSync(getCredentialFilePath(), '')
  await expect(later.set(key, { value: '2' })).rejects.toThrow('machine identifier')
  machine = MACHINE
  // The file was emptied above, so the value can only come from the copy that the first `set`
  // left.
  expect(await later.get(key)).toEqual({ value: '1' })
})

// The header takes 92 bytes: 91 are too few to be read at all, while 92 leave nothing to decrypt.
// In the third case the XOR with 1 flips one bit, so the last byte is sure to change.
test.each([
  ['shorter than its header', (file: Buffer) => file.subarray(0, 91), 'unexpected content'],
  ['without ciphertext', (file: Buffer) => file.subarray(0, 92), 'Cannot decrypt'],
  ['with a changed byte', (file: Buffer) => file.fill(file.at(-1)! ^ 1, file.length - 1), 'Cannot decrypt'],
])(
  'a file %s is kept beside the next one, which holds what the last good copy does',
  async (_damage, damage, message) => {
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    const path = getCredentialFilePath()
    await backend.set(key, { value: '1' })
    // Earlier versions left none.
    rmSync(getGoodCopyPath(path))
    // It takes a new instance to put the copy back: `backend` would see an unchanged stamp and
    // answer from what it holds, without looking for a copy.
    await new SecureStorageBackend().verify()
    const damaged = damage(readFile())
    writeFileSync(path, damaged)
    const later = new SecureStorageBackend()
    await later.verify()
    expect(await later.get(key)).toEqual({ value: '1' })
    await later.set(cloud, { value: '2' })
    expect(await later.list()).toEqual([key, { type: 'tavrel_cloud' }])
    expect(readFileSync(`${path}.damaged`)).toEqual(damaged)

    // Now there is no copy either, so the next `set` starts from an empty store. The damaged file
    // gets the suffix `-2`, as the first name is taken.
    writeFileSync(path, damaged)
    rmSync(getGoodCopyPath(path))
    expect(await backend.list()).toEqual([])
    await expect(backend.verify()).rejects.toThrow(message)
    await backend.set(cloud, { value: '3' })
    await backend.verify()
    expect(await backend.list()).toEqual([{ type: 'tavrel_cloud' }])
    expect(readFileSync(`${path}.damaged-2`)).toEqual(damaged)

    await backend.clear()
    expect(readdirSync(dirname(path))).toEqual([])
  },
)

test.each([
  ['share', () => {}],
  [
    'sync',
    (path: string, turn: string) => {
      if (!existsSync(path)) return
      // Acts like a sync tool that moves this machine's file to a conflict name and puts the other
      // machine's in its place.
      renameSync(path, path.replace('.enc', `.sync-conflict-${turn}.enc`))
      writeFileSync(path, 'of the other machine')
      rmSync(getGoodCopyPath(path))
    },
  ],
])('of two machines that %s the home folder, each keeps its own', async (_how, sync) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const machines = [CONTAINER, MACHINE]
  for (const value of ['1', '2', '3', '4', '5', '6']) {
    // Odd turns are `MACHINE`, even ones `CONTAINER`. From turn 3 on, `MACHINE` could open the
    // container's file as well, and still has to prefer its own.
    machine = machines[Number(value) % 2]!
    // A clock that is put back makes no older file count.
    vi.spyOn(Date, 'now').mockReturnValue(1e12 - Number(value) * 1000)
    const there = new SecureStorageBackend()
    // Each machine wrote two turns ago: turn 3 expects '1', turns 1 and 2 expect nothing.
    const last = Number(value) > 2 ? { value: String(Number(value) - 2) } : undefined
    expect(await there.get(key)).toEqual(last)
    // In turn 3 the clock says 1e12 - 3000, but the store from turn 1 is dated 1e12 - 1000. `save`
    // therefore dates the new one 1e12 - 999, and it stays the newest.
    await there.set(key, { value })
    sync(getCredentialFilePath(), value)
  }
})

test("another machine's file is not told as damaged", async () => {
  await backend.set(key, { value: '1' })
  machine = { ids: ['second'], lookupFailed: false }
  await new SecureStorageBackend().set(key, { value: '2' })
  expect(readdirSync(dirname(getCredentialFilePath())).filter((name) => name.includes('damaged'))).toEqual([])
})

test("another machine's damaged file costs it nothing when this one writes", async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  for (const value of ['1', '2']) {
    machine = CONTAINER
    await new SecureStorageBackend().set(key, { value })
    // Without its last byte the container's file no longer opens, so its value has to survive in a
    // copy while `MACHINE` writes to the same path.
    writeFileSync(getCredentialFilePath(), readFile().subarray(0, -1))
    machine = MACHINE
    await new SecureStorageBackend().set(cloud, { value })
    machine = CONTAINER
    expect(await new SecureStorageBackend().get(key)).toEqual({ value })
  }
})

test('a file of this machine that a sync brings late is found without a restart', async () => {
  const path = getCredentialFilePath()
  await backend.set(key, { value: '1' })
  const own = readFile()
  rmSync(getGoodCopyPath(path))
  writeFileSync(path, 'of another machine')
  expect(await backend.get(key)).toBeUndefined()
  // The file at `path` is untouched, yet the failure remembered from the last `get` no longer
  // holds, since it is tied to the stamps of all files found.
  writeFileSync(path.replace('.enc', ' (conflicted copy).enc'), own)
  expect(await backend.get(key)).toEqual({ value: '1' })
})
