/*
 * Decrypts the file written for the warehouse server and checks which secrets stand in it after
 * data sources and credentials change. The first tests go through the handlers; the later ones
 * call writeEncryptedConfig and withTestConfig directly, to see when files are written, kept or
 * removed.
 */
import { createDecipheriv, createHash } from 'node:crypto'
import { copyFileSync, existsSync, readFileSync, utimesSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { atomicWriteFileSync } from '@lumet/shared/utils/json-files'
import { expect, test, vi } from 'vitest'
import { createHandlerCalls } from '../handlers/fixtures/handler-calls'
import { withTestConfig, writeEncryptedConfig } from './encrypted-config'
import { getWarehouseStableMachineId } from './warehouse-machine-id'

// The real functions still run; the spy lets a test count the writes and make one fail.
vi.mock(import('@lumet/shared/utils/json-files'), { spy: true })

/**
 * Takes the file apart as encryptConfig joins it: 12 bytes of nonce, the encrypted text, 16 bytes
 * of tag. With another key or changed bytes, final() throws.
 */
function readConfig(): string {
  const sealed = readFileSync(join(homedir(), '.lumet-dadud', 'tavrel_config.json.enc'))
  const key = createHash('sha256').update(`${getWarehouseStableMachineId()}lumet-warehouse-key`).digest()
  const decipher = createDecipheriv('aes-256-gcm', key, sealed.subarray(0, 12)).setAuthTag(
    sealed.subarray(-16),
  )
  return decipher.update(sealed.subarray(12, -16), undefined, 'utf8') + decipher.final('utf8')
}

test('secrets that the user takes away are gone from the file of the warehouse server, too', async () => {
  const { call } = createHandlerCalls()
  const input = { name: 'Shop', host: 'h', port: 1, user: 'u', password: 'db-password', database: 'd' }
  await call('tavrel:dataSources:create', input)
  await call('tavrel:dataSources:setCloudCredentials', 'id', 'cloud-secret', 'r')
  await call('tavrel:dataSources:setCloudCredentials', 'id', '', 'r')
  // An empty secret for the same id keeps the stored one. The pattern relies on the key order in
  // buildConfig, where the cloud secret comes before data_sources.
  expect(readConfig()).toMatch(/cloud-secret.*db-password/)
  // A stored secret doesn't carry over to another id, so here the empty one takes it away.
  await call('tavrel:dataSources:setCloudCredentials', 'another', '', 'r')
  expect(readConfig()).not.toContain('cloud-secret')
  await call('tavrel:dataSources:deleteCloudCredentials')
  expect(readConfig()).not.toContain('cloud-secret')
  await call('auth:logout')
  expect(readConfig()).not.toContain('db-password')
})

test('a second data source for the same connection has its password, with which it was tested', async () => {
  const { call } = createHandlerCalls()
  const input = { host: 'twice', port: 1, user: 'u', database: 'd' }
  await call('tavrel:dataSources:create', { ...input, name: 'First', password: 'typed-once' })
  await call('tavrel:dataSources:create', { ...input, name: 'Second', password: '' })
  expect(readConfig().match(/typed-once/g)).toHaveLength(2)
})

test('the file of a connection test that was killed is gone with the next call', async () => {
  const input = { name: '', host: 'h', port: 1, user: 'u', password: 'p', database: 'd' }
  await withTestConfig(input, async (path) => {
    await writeEncryptedConfig()
    expect(existsSync(path)).toBe(true)
    // One second after the epoch, so the file's age is far beyond LONGEST_TEST_MS. Just written,
    // it was younger and had to stay, as its test could still be running.
    utimesSync(path, 1, 1)
    await writeEncryptedConfig()
    expect(existsSync(path)).toBe(false)
  })
})

test('on a full disk the data stays in reach, but by no outdated connection', async () => {
  const path = await writeEncryptedConfig()
  // Forgets the first write, so that the check below counts the second call alone. Each encryption
  // has a new nonce, so only the decrypted text can show that nothing changed.
  vi.mocked(atomicWriteFileSync).mockClear()
  expect(await writeEncryptedConfig()).toBe(path)
  expect(atomicWriteFileSync).not.toHaveBeenCalled()
  await withTestConfig({ name: '', host: 'h', port: 1, user: 'u', database: 'd' }, async (other) => {
    // This file has the same key and decrypts well, but holds another connection. So a write is
    // due, and its failure must reach the caller instead of the path to outdated data.
    copyFileSync(other, path)
    vi.mocked(atomicWriteFileSync).mockImplementationOnce(() => {
      throw new Error('The disk is full')
    })
    await expect(writeEncryptedConfig()).rejects.toThrow('The disk is full')
  })
})
