/*
 * Runs the credential manager on `SecureStorageBackend`, and where a failure is needed replaces
 * one method on a backend instance. Each test starts with a fresh manager and a cleared store, so
 * that entries of an earlier test can't change what `list` or `checkHealth` reports.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { getCredentialFilePath } from './credential-files'
import { CredentialManager, DEFAULT_CLOUD_REGION_ID } from './credential-manager'
import { SecureStorageBackend } from './secure-storage-backend'

let manager: CredentialManager
beforeEach(async () => {
  manager = new CredentialManager([new SecureStorageBackend()])
  await manager.clear()
})

test('starts once for all callers, and again after a failure', async () => {
  let asked = 0
  const backend = new SecureStorageBackend()
  backend.isAvailable = async () => {
    if (++asked === 1) throw new Error('not yet')
    return true
  }
  const starting = new CredentialManager([backend])
  // Neither call waits for the other, so both share the one `isAvailable` call that throws. The
  // next pair shares the second call, which makes `asked` 2.
  const failed = await Promise.allSettled([starting.list(), starting.list()])
  expect(failed.map((result) => result.status)).toEqual(['rejected', 'rejected'])
  await Promise.all([starting.list(), starting.list()])
  expect(asked).toBe(2)
  await expect(new CredentialManager([]).setLlmApiKey('c', 'k')).rejects.toThrow(
    'No writable credential backend',
  )
})

test('gives back what was stored, and nothing for what is incomplete', async () => {
  // An empty key is accepted for storing but read back as none.
  await manager.setLlmApiKey('c', '')
  expect(await manager.getLlmApiKey('c')).toBeUndefined()
  const iam = { accessKeyId: 'id', secretAccessKey: 's', region: 'r', sessionToken: 't' }
  await manager.setLlmIamCredentials('c', iam)
  expect(await manager.getLlmIamCredentials('c')).toEqual(iam)
  // Without `awsAccessKeyId` the pair is incomplete, so the getter gives nothing although an entry
  // exists.
  await manager.set({ type: 'llm_iam', connectionSlug: 'd' }, { value: 's' })
  expect(await manager.getLlmIamCredentials('d')).toBeUndefined()
  const account = { serviceAccountJson: '{}', projectId: 'p', region: 'r', email: 'e' }
  await manager.setLlmServiceAccount('c', account)
  expect(await manager.getLlmServiceAccount('c')).toEqual(account)
  // Unlike the IAM getter, this one fills the gaps: an empty key id and the default region.
  await manager.set({ type: 'tavrel_cloud' }, { value: 's' })
  expect(await manager.getCloudCredentials()).toEqual({
    accessKeyId: '',
    accessKeySecret: 's',
    regionId: DEFAULT_CLOUD_REGION_ID,
  })
})

test('deletes the credentials of one workspace or connection alone', async () => {
  for (const workspaceId of ['w', 'v']) {
    await manager.setWorkspaceOAuth(workspaceId, { accessToken: 't' })
    await manager.set({ type: 'source_basic', workspaceId, sourceId: 's' }, { value: 'p' })
    await manager.set({ type: 'messaging_bearer', workspaceId, name: 'telegram' }, { value: 'p' })
  }
  await manager.setLlmApiKey('w', 'k')
  await manager.setLlmApiKey('c', 'k')
  await manager.deleteWorkspaceCredentials('w')
  await manager.deleteLlmCredentials('w')
  const left = await manager.list()
  // Three entries for workspace `v` and one for connection `c`, in the order in which they were
  // added.
  expect(left.map((id) => id.workspaceId ?? id.connectionSlug)).toEqual(['v', 'v', 'v', 'c'])
})

test('says when a secret could not be deleted', async () => {
  const backend = new SecureStorageBackend()
  backend.delete = () => Promise.reject(new Error('The disk is full'))
  await expect(new CredentialManager([backend]).deleteLlmApiKey('c')).rejects.toThrow('The disk is full')
})

const MINUTE = 60_000
// Times are offsets from now: 4 minutes lie inside the five-minute margin, 6 minutes outside. A
// refresh token keeps an expired sign-in usable, and a token with neither field counts as lasting.
test.each<[{ expiresAt?: number; refreshToken?: string }, boolean, boolean]>([
  [{ expiresAt: 4 * MINUTE }, true, false],
  [{ expiresAt: 6 * MINUTE }, false, true],
  [{ expiresAt: -MINUTE, refreshToken: 'r' }, true, true],
  [{ refreshToken: 'r' }, true, true],
  [{}, false, true],
])(
  'a token with %j from now: expired %j, usable %j',
  async ({ expiresAt, refreshToken }, expired, usable) => {
    // `&&` keeps a missing time missing; adding to it would give NaN.
    const token = { refreshToken, expiresAt: expiresAt && Date.now() + expiresAt }
    expect(manager.isExpired(token)).toBe(expired)
    await manager.setLlmOAuth('c', { accessToken: 't', ...token })
    expect(await manager.hasLlmOAuthCredential('c')).toBe(usable)
  },
)

test('reports a credential file that can not be read', async () => {
  expect(await manager.checkHealth()).toEqual({ healthy: true, issues: [] })
  mkdirSync(dirname(getCredentialFilePath()), { recursive: true })
  // The right magic and 108 bytes in all, more than the 92 that precede the ciphertext, so this
  // passes for a credential file and fails only at decryption.
  writeFileSync(getCredentialFilePath(), Buffer.concat([Buffer.from('LUMET01\0'), Buffer.alloc(100)]))
  expect(await manager.checkHealth()).toMatchObject({
    healthy: false,
    issues: [{ type: 'decryption_failed' }],
  })
  // 14 bytes without the magic: no credential file at all.
  writeFileSync(getCredentialFilePath(), 'something else')
  expect(await manager.checkHealth()).toMatchObject({ healthy: false, issues: [{ type: 'file_corrupted' }] })
})
